#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace bristlon
{

// Smooth noise over the integer lattice: positions are 16.16, values run from 0 to 0xFFFF. Always the same field;
// offsets choose a part of it.
uint16_t value_noise(int32_t x, int32_t y);
uint16_t value_noise(int32_t x);

// Any number as such a position. The field goes around.
inline int32_t nearest_noise_place(double place)
{
    return int32_t(uint32_t(std::llrint(std::clamp(place, -1e18, 1e18))));
}
inline int32_t cut_noise_place(double place)
{
    return nearest_noise_place(std::trunc(place));
}

// The value between 0 and 1.
inline float noise_at(int32_t x, int32_t y)
{
    return float(value_noise(x, y)) / 65535;
}

} // namespace bristlon
