#pragma once

#include "bristlon/shared/pixels.h"

#include <algorithm>
#include <cstdint>

// Single pixels, 0xTTRRGGBB; fractions are parts of 65536. More in bristlon/shared/pixels.h.

// All four bytes from `a` towards `b`.
constexpr uint32_t blend_pixels_argb(uint32_t a, uint32_t b, uint16_t fraction)
{
    return blend_pixels(a >> 24, b >> 24, fraction) << 24 | blend_pixels(a, b, fraction);
}

// The same for pixels of layers: each gives as much of its colour as it is opaque, and a clear one gives none.
constexpr uint32_t mix_layer_pixels(uint32_t a, uint32_t b, uint16_t fraction)
{
    const uint32_t mixed = blend_pixels_argb(a, b, fraction);
    if (a >> 24 == b >> 24)
        return mixed;
    const uint64_t from_a = (0xFFFFu - fraction) * (255 - (a >> 24)), from_b = fraction * (255 - (b >> 24));
    if (from_a + from_b == 0)
        return mixed;
    return (mixed & 0xFF000000) | blend_pixels(a, b, uint16_t(from_b * 0xFFFF / (from_a + from_b)));
}

// Moves `a` away from `b`. The top byte is 0.
constexpr uint32_t extrapolate_pixels(uint32_t a, uint32_t b, uint16_t fraction)
{
    const int32_t weight = fraction >> 1;
    return change_colors(
        a, b, [=](int32_t from, int32_t to) { return std::clamp(from - (((to - from) * weight) >> 15), 0, 255); });
}

// The grey that a colour looks like.
constexpr uint8_t luminance_of(uint32_t pixel)
{
    return uint8_t((30 * (pixel >> 16 & 0xFF) + 59 * (pixel >> 8 & 0xFF) + 11 * (pixel & 0xFF)) / 100);
}

// A clear pixel of a layer has no colour, whatever was left there. Whoever takes colours from layers sees white.
constexpr uint32_t without_clear_colour(uint32_t pixel)
{
    return pixel >= 0xFF000000 ? 0xFFFFFFFF : pixel;
}

// What a layer's mask leaves of a pixel: 255 all of it, 0 nothing.
constexpr uint32_t masked_pixel(uint32_t pixel, uint8_t mask)
{
    const uint32_t opacity = 255 - (pixel >> 24), left = mask == 255 ? opacity : opacity * mask >> 8;
    return (pixel & 0x00FFFFFF) | (255 - left) << 24;
}

// How transparent paint looks on white; the top byte is 0.
constexpr uint32_t pixel_over_white(uint32_t pixel)
{
    const uint32_t opacity = 0xFFFF - (pixel >> 24) * 257;
    const auto channel = [&](int shift) {
        return (255 - (((255 - (pixel >> shift & 0xFF)) * opacity + 0x8000) >> 16)) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

// A grey of the same brightness.
constexpr uint32_t luminance_gray(uint32_t pixel)
{
    return uint32_t(0.587 * green_of(pixel) + 0.299 * red_of(pixel) + 0.114 * blue_of(pixel)) * 0x010101;
}
