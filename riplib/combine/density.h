#pragma once

#include <algorithm>
#include <cstdint>

#include "riplib/combine/colour_math.h"

// Colours mixed as inks: densities are added. Without the program's tables nothing can be mixed so.
struct DensityTables {
    static constexpr int largest_density = 9999;

    const int16_t* densities = nullptr; // by channel value
    const uint8_t* channels = nullptr;  // by density

    explicit operator bool() const { return densities && channels; }
    int density(int channel) const { return densities[channel]; }
    int channel(int density) const { return channels[std::clamp(density, 0, largest_density)]; }
};

extern DensityTables density_tables;

// The density of `above` is added by weight to that of `below`.
inline uint32_t add_density(const DensityTables& tables, uint32_t below, uint32_t above, uint32_t weight)
{
    const auto add = [&](int a, int b) {
        return tables.channel(tables.density(a) + int(int64_t(tables.density(b)) * weight >> 16));
    };
    return colour_from(add(red_of(below), red_of(above)), add(green_of(below), green_of(above)),
                       add(blue_of(below), blue_of(above)));
}

// Moves the colour by the square of the weight, and adds density where the weight is neither small nor large.
inline uint32_t RIP_density_blend(const DensityTables& tables, uint32_t below, uint32_t weight, uint32_t above)
{
    if (weight == 0)
        return below & 0xFFFFFF;
    if (weight == 0xFFFF)
        return above & 0xFFFFFF;
    const int half = int(weight >> 1);
    const int moved = half * half >> 14;
    const int added = half * int((0xFFFF - weight) >> 1) >> 14;
    const auto blend = [&](int a, int b) {
        return tables.channel(tables.density(a + ((b - a) * moved >> 16)) + (tables.density(b) * added >> 16));
    };
    return colour_from(blend(red_of(below), red_of(above)), blend(green_of(below), green_of(above)),
                       blend(blue_of(below), blue_of(above)));
}
