#include "bristlon/shared/pixels.h"

uint32_t rgb_to_hls(uint32_t pixel)
{
    const int32_t red = red_of(pixel), green = green_of(pixel), blue = blue_of(pixel);
    const int32_t high = std::max({red, green, blue});
    const int32_t low = std::min({red, green, blue});
    const int32_t span = high - low;
    const int32_t lightness = (high + low + 1) / 2;
    const uint32_t rest = uint32_t(lightness) << 8 | pixel >> 24;
    if (span == 0)
        return rest;
    const int32_t range = lightness <= 128 ? high + low : 511 - (high + low);
    const int32_t saturation = std::min(span * 256 / range, 255);
    const int32_t sixths = high == red ? 2 * span + green - blue : high == green ? 4 * span + blue - red : red - green;
    const uint32_t hue = uint32_t(sixths * 256 / (6 * span)) & 0xFF;
    return hue << 24 | uint32_t(saturation) << 16 | rest;
}

uint32_t hls_to_rgb(uint32_t hls)
{
    const int32_t hue = int32_t(hls >> 24), saturation = red_of(hls), lightness = green_of(hls);
    const int32_t high =
        lightness <= 128 ? lightness * (saturation + 256) >> 8 : saturation + lightness - (lightness * saturation >> 8);
    const int32_t low = 2 * lightness - high;
    const int32_t span = high - low;
    const int32_t top = std::clamp(high, 0, 255);
    const int32_t bottom = std::clamp(low, 0, 255);
    const int32_t slope = 6 * span * hue / 255;
    const auto between = [&](int32_t above_bottom) { return std::clamp(bottom + above_bottom, 0, 255); };
    const int32_t alpha = int32_t(hls & 0xFF);
    if (hue < 43)
        return pack_pixel(alpha, between(slope), bottom, top);
    if (hue < 85)
        return pack_pixel(alpha, top, bottom, between(2 * span - slope));
    if (hue < 128)
        return pack_pixel(alpha, top, between((hue - 85) * 6 * span >> 8), bottom);
    if (hue < 171)
        return pack_pixel(alpha, between(4 * span - slope), top, bottom);
    if (hue < 213)
        return pack_pixel(alpha, bottom, top, between(slope - 4 * span));
    return pack_pixel(alpha, bottom, between(6 * span - slope), top);
}
