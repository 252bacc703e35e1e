#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

// Single pixels, 0xTTRRGGBB. On a layer TT is the transparency: 0 opaque, 255 clear.

struct OverWhite {
    int32_t transparency;
    int32_t red, green, blue;
};

constexpr int32_t red_of(uint32_t pixel)
{
    return pixel >> 16 & 0xFF;
}
constexpr int32_t green_of(uint32_t pixel)
{
    return pixel >> 8 & 0xFF;
}
constexpr int32_t blue_of(uint32_t pixel)
{
    return pixel & 0xFF;
}

constexpr uint32_t pack_pixel(int32_t top, int32_t red, int32_t green, int32_t blue)
{
    return uint32_t(top) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
}

// The three colours, each changed by `change(a's, b's)`; the top byte is 0.
template <class Change>
constexpr uint32_t change_colors(uint32_t a, uint32_t b, Change change)
{
    return pack_pixel(0, change(red_of(a), red_of(b)), change(green_of(a), green_of(b)),
                      change(blue_of(a), blue_of(b)));
}

// From a to b by a fraction of 0 to 0xFFFF. The top byte is 0.
constexpr uint32_t blend_pixels(uint32_t a, uint32_t b, uint16_t fraction)
{
    const int32_t weight = fraction >> 1;
    return change_colors(a, b,
                         [=](int32_t from, int32_t to) { return from + (((to - from) * weight + 0x3FFF) >> 15); });
}

// The same for a fraction of 0 to 1; no number counts as 1.
constexpr uint32_t blend_pixels_f(uint32_t a, uint32_t b, float fraction)
{
    const double bits = fraction != fraction ? 0xFFFF : std::clamp(fraction * 65536.0 + 0.5, 0.0, 65535.0);
    return blend_pixels(a, b, uint16_t(bits));
}

// Ends are exact, and the top byte stays a's; b as a whole from 1 on.
constexpr uint32_t blend_pixels_clamped_f(uint32_t a, uint32_t b, float fraction)
{
    if (fraction >= 1)
        return b;
    if (!(fraction > 0))
        return a;
    const int32_t weight = int32_t(fraction * 65536.0 + 0.5) >> 1;
    const auto mix = [=](int32_t from, int32_t to) {
        return std::clamp(from + (((to - from) * weight + 0x4000) >> 15), 0, 255);
    };
    return (a & 0xFF000000) | change_colors(a, b, mix);
}

// Brightness of 0 to 255.
constexpr int32_t luminance(uint32_t pixel)
{
    return (green_of(pixel) * 59 + red_of(pixel) * 30 + blue_of(pixel) * 11 + 50) / 100;
}

// A transparent pixel as it looks on white.
constexpr OverWhite split_pixel_over_white(uint32_t pixel)
{
    const int32_t transparency = int32_t(pixel >> 24);
    const int32_t weight = 0xFFFF - transparency * 257;
    const auto seen = [=](int32_t channel) {
        return transparency ? 255 - (((255 - channel) * weight + 0x8000) >> 16) : channel;
    };
    return {transparency, seen(red_of(pixel)), seen(green_of(pixel)), seen(blue_of(pixel))};
}

// 255 / (255 - transparency) in 15 bits of fraction; 0 for a clear pixel.
inline constexpr std::array<int32_t, 256> opacity_reciprocals = [] {
    std::array<int32_t, 256> reciprocals{};
    for (int32_t i = 0; i < 255; ++i)
        reciprocals[size_t(i)] = 0x7F8000 / (255 - i);
    return reciprocals;
}();

// Its inverse: the pixel that looks so. What no colour of that transparency can show makes it less transparent.
constexpr uint32_t encode_over_white(const OverWhite& seen)
{
    if (seen.transparency == 0 || seen.transparency == 255)
        return pack_pixel(seen.transparency, seen.red, seen.green, seen.blue);
    const int32_t least = std::min({seen.transparency, seen.red, seen.green, seen.blue});
    const int32_t scale = opacity_reciprocals[size_t(least)];
    const auto own = [=](int32_t channel) { return (scale * (channel - least) + 0x4000) >> 15; };
    return pack_pixel(least, own(seen.red), own(seen.green), own(seen.blue));
}

// The transparency that is left after paint of a coverage of 1 to 255 came on top.
constexpr int32_t transparency_under_paint(int32_t transparency, int32_t coverage)
{
    if (transparency == 0)
        return 0;
    if (coverage == 255 || transparency == 255)
        return 255 - coverage;
    return 255 - (((255 - coverage) * (255 - transparency) * 257 + 0x8000) >> 16) - coverage;
}

// 0xHHSSLLAA, hue 0 pure blue, 85 red, 171 green; AA carries the pixel's top byte.
uint32_t rgb_to_hls(uint32_t pixel);
uint32_t hls_to_rgb(uint32_t hls);
