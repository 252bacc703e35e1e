#include "tavolin/colour/fine_hues.h"

#include "bristlon/shared/pixels.h"

#include <algorithm>

namespace
{

constexpr int red_hue = 1365, green_hue = 2731;
constexpr int full = 4095;

int hue_of(int red, int green, int blue, int largest, int spread)
{
    if (red == largest)
        return ((green - blue) * 4096) / (6 * spread) + red_hue;
    if (green == largest)
        return ((blue - red) * 4096) / (6 * spread) - red_hue;
    return ((red - green) * 4096) / (6 * spread);
}

} // namespace

hls12_color rgb_to_hls12(uint32_t pixel)
{
    const int red = red_of(pixel), green = green_of(pixel), blue = blue_of(pixel);
    const int largest = std::max({red, green, blue});
    const int smallest = std::min({red, green, blue});
    const int sum = largest + smallest;
    const int spread = largest - smallest;
    hls12_color colour;
    colour.lightness = uint16_t((sum * full + 255) / 510);
    if (spread == 0)
        return colour;
    colour.saturation = uint16_t(std::min((spread << 12) / (sum <= 255 ? sum : 510 - sum), full));
    colour.hue = uint16_t(hue_of(red, green, blue, largest, spread) & full);
    return colour;
}

uint32_t hls12_to_rgb(hls12_color colour)
{
    const int hue = colour.hue & full, saturation = colour.saturation, lightness = colour.lightness;
    int high = lightness <= 2048 ? ((saturation + 4096) * lightness) >> 12
                                 : lightness + saturation - ((saturation * lightness) >> 12);
    int low = 2 * lightness - high;
    const int slope = 6 * (high - low);
    high = std::min(high, full);
    low = std::min(low, full);

    const auto pack = [](int red, int green, int blue) { return pack_pixel(0, red >> 4, green >> 4, blue >> 4); };
    const auto between = [=](int distance) { return low + ((distance * slope) >> 12); };
    if (hue <= 682)
        return pack(between(hue), low, high);
    if (hue < red_hue)
        return pack(high, low, between(red_hue - hue));
    if (hue <= 2047)
        return pack(high, between(hue - red_hue), low);
    if (hue < green_hue)
        return pack(between(green_hue - hue), high, low);
    if (hue <= 3412)
        return pack(low, high, between(hue - green_hue));
    return pack(low, between(full - hue), high);
}
