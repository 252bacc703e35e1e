#pragma once

#include "bristlon/shared/fixed_math.h"

#include <cstdint>

// To the nearest integer; halves go towards zero.
constexpr int32_t round_nearest(double x)
{
    const int32_t cut = int32_t(x);
    return x - 0.5 > cut ? cut + 1 : x + 0.5 < cut ? cut - 1 : cut;
}

// To the nearest integer, halves away from zero, cut to 16 bits.
constexpr uint16_t round_to_ushort(float x)
{
    return uint16_t(int32_t(x >= 0 ? x + 0.5f : x - 0.5f));
}
