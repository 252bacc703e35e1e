#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Packed 0xRRGGBB.
RGBColor rgb24_to_rgbcolor(uint32_t colour);

// Of the current port.
void rgb_fore_color(uint32_t colour);
void rgb_back_color(uint32_t colour);
