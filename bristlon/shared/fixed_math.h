#pragma once

#include "platform/toolbox/types.h"

#include <cmath>
#include <cstdint>
#include <limits>

// 16.16 arithmetic and roundings beside those of the toolbox.

constexpr Fixed fixed_one = 0x10000;
constexpr Fixed fixed_two_pi = 411776;

// A whole number of 65536ths: the part behind the point is cut off. What does not fit becomes the nearest end, and no
// number becomes 0.
inline Fixed cut_to_fixed(double scaled)
{
    if (scaled >= 2147483647.0)
        return std::numeric_limits<Fixed>::max();
    if (scaled <= -2147483648.0)
        return std::numeric_limits<Fixed>::min();
    return std::isnan(scaled) ? 0 : Fixed(scaled);
}

// For values from 0 on, as settings are: halves round up. Below 0 it comes out up to one 65536th too high.
inline Fixed to_fixed(double value)
{
    return cut_to_fixed(value * 65536 + 0.5);
}

// The nearest on both sides of 0, as places need it: halves round away from 0.
inline Fixed nearest_fixed(double value)
{
    return cut_to_fixed(std::round(value * 65536));
}

// Stays at the ends instead of starting again at the other.
constexpr Fixed fixed_sum(int64_t a, int64_t b)
{
    return Fixed(a + b > INT32_MAX ? INT32_MAX : a + b < INT32_MIN ? INT32_MIN : a + b);
}

constexpr int32_t fixed_round(Fixed value)
{
    return int32_t((int64_t(value) + 0x8000) >> 16);
}

constexpr Fixed fixed_mul_round(Fixed a, Fixed b)
{
    return Fixed((int64_t(a) * b + 0x8000) >> 16);
}

// Saturated; a division by 0 gives the end on the side of `a`.
constexpr Fixed fixed_div(Fixed a, Fixed b)
{
    constexpr int64_t lowest = std::numeric_limits<Fixed>::min();
    constexpr int64_t highest = std::numeric_limits<Fixed>::max();
    const int64_t quotient = b != 0 ? int64_t(a) * 65536 / b : a < 0 ? lowest : highest;
    return Fixed(quotient < lowest ? lowest : quotient > highest ? highest : quotient);
}

// Saturated. Powers of bases up to 20 / 65536 are 0, logarithms of what is not positive the smallest number.
Fixed fixed_pow(Fixed base, Fixed exponent);
Fixed fixed_exp(Fixed a);
Fixed fixed_log(Fixed a);

// A place in rows of things that repeat after `size`: 0 to size - 1, also from below 0.
constexpr int wrapped(int place, int size)
{
    const int rest = place % size;
    return rest < 0 ? rest + size : rest;
}

// The length of (a, b) in the units of the arguments.
int32_t hypot_long(int32_t a, int32_t b);

// The length of (a, b) as 16.16, from tables that know 4096 slopes.
Fixed fixed_hypot(int16_t a, int16_t b);

// To the nearest integer, cut to 16 bits.
int16_t round_to_short(double x);

// Down and up. Whatever lies within half a millionth of an integer counts as that integer.
int16_t floor_float_to_short(float x);
int16_t ceil_float_to_short(float x);
int16_t floor_double_to_short(double x);
int16_t ceil_double_to_short(double x);
