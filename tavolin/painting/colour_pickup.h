#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct picture;

// The colour that a brush takes up from what it paints on. The top byte is 255 where there is no paint, as outside the
// selection, and of a layer's pixels tells how little there is.
uint32_t sample_paint_target_color(picture* source, int index, int x, int y, Fixed radius);
