#pragma once

#include <cstdint>

// One channel, from `a` towards `b`; `t` is a fraction of 32768.
inline uint32_t blend_channel(uint32_t a, uint32_t b, int32_t t)
{
    return a + (((int32_t(b) - int32_t(a)) * t + 0x3FFF) >> 15);
}

// From colour `a` towards `b` by a fraction of 65536. The top byte is 0, or with `_argb` blended too.
inline uint32_t blend_pixels(uint32_t a, uint32_t b, uint16_t fraction)
{
    const int32_t t = fraction >> 1;
    return blend_channel(a >> 16 & 0xFF, b >> 16 & 0xFF, t) << 16 |
           blend_channel(a >> 8 & 0xFF, b >> 8 & 0xFF, t) << 8 | blend_channel(a & 0xFF, b & 0xFF, t);
}

inline uint32_t blend_pixels_argb(uint32_t a, uint32_t b, uint16_t fraction)
{
    return blend_channel(a >> 24, b >> 24, fraction >> 1) << 24 | blend_pixels(a, b, fraction);
}
