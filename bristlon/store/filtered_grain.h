#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

namespace bristlon
{

// Paper that is felt differently along the stroke than against it.

// Nine weights, row by row, as fractions of 16384.
using DirectionalKernel = std::array<int16_t, 9>;
DirectionalKernel build_directional_kernel(float angle, float amount);

// The output has no border: it is two rows and columns smaller.
void filter3x3(const DirectionalKernel& kernel, int rows, int columns, const uint8_t* in, uint8_t* out);

// Filters the paper under a dab by the stroke's direction and pressure into `filtered_paper`. False without memory.
bool filter_paper(const Rect& rect);

} // namespace bristlon
