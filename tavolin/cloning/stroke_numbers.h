#pragma once

#include "bristlon/shared/random.h"
#include "platform/toolbox/types.h"

#include <cmath>

// The numbers of strokes that paint by themselves: real ones, kept as 16.16, and some at random.

inline double real(Fixed value)
{
    return value / 65536.0;
}

inline Fixed fixed(double value)
{
    return Fixed(std::lround(value * 65536));
}

inline double random_fraction()
{
    return real(random_u16()); // from 0 to below 1
}
