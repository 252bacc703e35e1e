#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct picture;

// The colour that a brush takes up from what it paints on; of one that smears a layer, with the transparency there.
uint32_t sample_paint_target_color(picture* source, int index, int x, int y, Fixed radius);
