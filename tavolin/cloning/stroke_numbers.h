#pragma once

#include "bristlon/shared/random.h"
#include "platform/toolbox/types.h"

#include <cmath>

// The numbers of strokes that paint by themselves: real ones, kept as 16.16, and some at random.

inline double real(Fixed value)
{
    return value / 65536.0;
}

// From 0 to below 1. Brushes go on with numbers of their own, as they do when the strokes are played.
inline double random_fraction()
{
    static int32_t state = random_state();
    random_state_next(state);
    return real(uint16_t(state >> 15));
}
