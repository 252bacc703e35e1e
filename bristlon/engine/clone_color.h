#pragma once

#include "platform/toolbox/types.h"

namespace bristlon
{

// The clone source's colour for a point of the picture that is painted on, taken as widely as the current dab.
// Only with a clone source.
uint32_t clone_color_at(int16_t h, int16_t v);

// One pixel of the clone source, with or without the clone mapping.
uint32_t clone_pixel_at(Point where);

// Makes what lies under a position the brush's colour.
void sample_clone_color(const Fixed* position);

// Follows the clone points that the user still has to place and, with `full`, scatters the offset as the variant says.
void update_clone_offsets(Point where, bool full);

} // namespace bristlon
