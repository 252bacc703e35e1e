#pragma once

#include <algorithm>
#include <cstdint>

// Arithmetic on packed pixels, 0xTTRRGGBB.

constexpr int red_of(uint32_t pixel)
{
    return pixel >> 16 & 0xFF;
}

constexpr int green_of(uint32_t pixel)
{
    return pixel >> 8 & 0xFF;
}

constexpr int blue_of(uint32_t pixel)
{
    return pixel & 0xFF;
}

constexpr uint32_t colour_from(int red, int green, int blue)
{
    return uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
}

constexpr uint32_t with_top_byte_of(uint32_t pixel, uint32_t colour)
{
    return (pixel & 0xFF000000) | colour;
}

// Exact for 0 to 65534.
constexpr int divide_by_255(int value)
{
    return (value + 1 + (value >> 8)) >> 8;
}

// Weight 0 leaves a channel, 0xFFFF replaces it.
constexpr int mix_channel(int from, int to, uint32_t weight)
{
    return from + (((to - from) * int(weight >> 1) + 0x3FFF) >> 15);
}

constexpr uint32_t mix_colours(uint32_t from, uint32_t to, uint32_t weight)
{
    return colour_from(mix_channel(red_of(from), red_of(to), weight), mix_channel(green_of(from), green_of(to), weight),
                       mix_channel(blue_of(from), blue_of(to), weight));
}

// From 0 to 25500: what only compares needs no division.
constexpr int hundredfold_luminance(uint32_t pixel)
{
    return 30 * red_of(pixel) + 59 * green_of(pixel) + 11 * blue_of(pixel);
}

// Hue, saturation, and value or lightness, 0 to 255. Blue lies at hue 0, red at 85, green at 171.
struct HueColour {
    int hue, saturation, level;
};

constexpr HueColour hsv_from_rgb(uint32_t pixel)
{
    const int red = red_of(pixel), green = green_of(pixel), blue = blue_of(pixel);
    const int largest = std::max({red, green, blue});
    const int chroma = largest - std::min({red, green, blue});
    if (chroma == 0)
        return {0, 0, largest};
    const int saturation = chroma * 255 / largest;
    if (saturation == 0)
        return {0, 0, largest};
    int hue;
    if (red == largest)
        hue = (green - blue) * 256 / (6 * chroma) + 85;
    else if (green == largest)
        hue = (blue - red) * 256 / (6 * chroma) + 171;
    else
        hue = (red - green) * 256 / (6 * chroma);
    return {hue & 0xFF, saturation, largest};
}

constexpr uint32_t rgb_from_hsv(HueColour colour)
{
    const int hue = colour.hue, high = colour.level;
    const int chroma = colour.saturation * high / 255;
    const int low = high - chroma;
    const auto between = [&](int steps) { return low + (steps * 6 * chroma >> 8); };
    if (hue < 43)
        return colour_from(between(hue), low, high);
    if (hue < 85)
        return colour_from(high, low, between(85 - hue));
    if (hue < 128)
        return colour_from(high, between(hue - 85), low);
    if (hue < 171)
        return colour_from(between(170 - hue), high, low);
    if (hue < 213)
        return colour_from(low, high, between(hue - 171));
    return colour_from(low, between(255 - hue), high);
}

constexpr HueColour hls_from_rgb(uint32_t pixel)
{
    const int red = red_of(pixel), green = green_of(pixel), blue = blue_of(pixel);
    const int largest = std::max({red, green, blue});
    const int smallest = std::min({red, green, blue});
    const int sum = largest + smallest;
    const int chroma = largest - smallest;
    const int lightness = (sum + 1) >> 1;
    if (chroma == 0)
        return {0, 0, lightness};
    const int saturation = std::min(chroma * 256 / (sum <= 256 ? sum : 511 - sum), 255);
    int hue;
    if (red == largest)
        hue = (2 * chroma + green - blue) * 256 / (6 * chroma);
    else if (green == largest)
        hue = (4 * chroma + blue - red) * 256 / (6 * chroma);
    else
        hue = (red - green) * 256 / (6 * chroma);
    return {hue & 0xFF, saturation, lightness};
}

constexpr uint32_t rgb_from_hls(HueColour colour)
{
    const int hue = colour.hue, saturation = colour.saturation, lightness = colour.level;
    const int top =
        lightness > 128 ? saturation + lightness - lightness * saturation / 256 : lightness * (saturation + 256) >> 8;
    const int bottom = 2 * lightness - top;
    const int chroma = top - bottom;
    const int climb = 6 * chroma * hue / 255;
    const int high = std::min(top, 255);
    const int low = std::min(bottom, 255);
    const auto channel = [&](int value) { return std::clamp(low + value, 0, 255); };
    if (hue < 43)
        return colour_from(channel(climb), low, high);
    if (hue < 85)
        return colour_from(high, low, channel(2 * chroma - climb));
    if (hue < 128)
        return colour_from(high, channel((hue - 85) * 6 * chroma >> 8), low);
    if (hue < 171)
        return colour_from(channel(4 * chroma - climb), high, low);
    if (hue < 213)
        return colour_from(low, high, channel(climb - 4 * chroma));
    return colour_from(low, channel(6 * chroma - climb), high);
}

// --- What the methods that work on hue make of two colours

constexpr uint32_t colour_target(uint32_t below, uint32_t above)
{
    const HueColour from = hsv_from_rgb(above);
    return rgb_from_hsv({from.hue, from.saturation, hsv_from_rgb(below).level});
}

constexpr uint32_t hue_target(uint32_t below, uint32_t above)
{
    const HueColour old = hsv_from_rgb(below);
    return rgb_from_hsv({hsv_from_rgb(above).hue, old.saturation, old.level});
}

constexpr uint32_t value_target(uint32_t below, uint32_t above)
{
    const HueColour old = hsv_from_rgb(below);
    return rgb_from_hsv({old.hue, old.saturation, hsv_from_rgb(above).level});
}

constexpr uint32_t saturation_target(uint32_t below, uint32_t above)
{
    const HueColour old = hsv_from_rgb(below);
    return rgb_from_hsv({old.hue, hsv_from_rgb(above).saturation, old.level});
}

constexpr uint32_t colour_hls_target(uint32_t below, uint32_t above)
{
    const HueColour from = hls_from_rgb(above);
    return rgb_from_hls({from.hue, from.saturation, hls_from_rgb(below).level});
}

constexpr uint32_t lightness_to_hue_target(uint32_t below, uint32_t above)
{
    const HueColour old = hls_from_rgb(below);
    return rgb_from_hls({hls_from_rgb(above).level, old.saturation, old.level});
}
