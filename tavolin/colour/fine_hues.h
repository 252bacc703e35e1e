#pragma once

#include "bristlon/shared/pixels.h"

#include <algorithm>
#include <cstdint>

// A colour in steps of 1/4096, fine enough to turn the hues of a picture and to come back. Neither way has branches:
// loops over a run of pixels become vectors.
struct hls12_color {
    uint16_t hue = 0; // 0 blue, 1365 red, 2731 green
    uint16_t saturation = 0;
    uint16_t lightness = 0;

    static constexpr int full = 4095, red_hue = 1365, green_hue = 2731;
};

inline hls12_color rgb_to_hls12(uint32_t pixel)
{
    constexpr int full = hls12_color::full, red_hue = hls12_color::red_hue;
    const int red = red_of(pixel), green = green_of(pixel), blue = blue_of(pixel);
    const int largest = std::max(std::max(red, green), blue), smallest = std::min(std::min(red, green), blue);
    const int sum = largest + smallest, spread = largest - smallest;
    const auto ratio = [](int value, int to) { return int(float(value) / float(std::max(to, 1))); }; // exact here

    const int difference = red == largest ? green - blue : green == largest ? blue - red : red - green;
    const int middle = red == largest ? red_hue : green == largest ? -red_hue : 0;
    const int hue = spread == 0 ? 0 : ratio(difference * 4096, 6 * spread) + middle;
    const int saturation = ratio(spread * 4096, std::min(sum, 510 - sum));
    return {uint16_t(hue & full), uint16_t(std::min(saturation, full)), uint16_t((sum * full + 255) / 510)};
}

// 0x00RRGGBB. Around the circle each channel rises from the low level to the high one, and falls again, within a sixth.
inline uint32_t hls12_to_rgb(hls12_color colour)
{
    constexpr int full = hls12_color::full, red_hue = hls12_color::red_hue, green_hue = hls12_color::green_hue;
    const int hue = colour.hue & full, saturation = colour.saturation, lightness = colour.lightness;
    const int high = lightness <= 2048 ? ((saturation + 4096) * lightness) >> 12
                                       : lightness + saturation - ((saturation * lightness) >> 12);
    const int low = 2 * lightness - high, slope = 6 * (high - low), most = std::min(high, full);
    const auto channel = [=](int distance) {
        return std::min(low + ((std::max(distance, 0) * slope) >> 12), most) >> 4;
    };
    const int rising_blue = hue - green_hue + (hue > 3412); // in a step less than the others: 4096 is no multiple of 6
    return pack_pixel(0, channel(std::min(hue, green_hue - hue)), channel(std::min(hue - red_hue, full - hue)),
                      channel(std::max(red_hue - hue, rising_blue)));
}
