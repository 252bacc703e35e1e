#include "platform/renderer/wet_paint.h"

#include <algorithm>
#include <array>

#include "platform/renderer/density_tables.h"

namespace
{

using Channels = std::array<int, 3>;

Channels channels_of(uint32_t pixel)
{
    return {int(pixel >> 16 & 0xFF), int(pixel >> 8 & 0xFF), int(pixel & 0xFF)};
}

uint32_t pixel_from(uint32_t top, const Channels& channels)
{
    return top << 24 | uint32_t(channels[0]) << 16 | uint32_t(channels[1]) << 8 | uint32_t(channels[2]);
}

// How much of the cell's ink counts. Odd strengths dry in by the amount. A marker has the brightness of its colour for
// a strength; it always counts in full, and never dries in by an amount.
float share_of_ink(uint32_t cell, float amount)
{
    const int strength = int(cell >> 24);
    const Channels colour = channels_of(cell);
    if (amount == 0 && strength == (colour[0] + colour[1] + colour[2]) / 3)
        return 1;
    const float share = float(strength) / 255;
    return strength % 2 == 0 ? share : 1 - amount * (1 - share);
}

struct DensityTables {
    const int16_t* densities = getAbsorptionTable();
    const uint8_t* channels = getDensityTable();
};

class Ink
{
public:
    Ink(const DensityTables& tables, uint32_t cell, float amount) : tables_(tables)
    {
        const float share = share_of_ink(cell, amount);
        const Channels colour = channels_of(cell);
        for (size_t i = 0; i < 3; i++)
            added_[i] = int(share * float(tables.densities[colour[i]]));
    }

    // A channel to which nothing is added keeps its exact value, which the tables alone would not.
    Channels Over(const Channels& paper) const
    {
        Channels result = paper;
        for (size_t i = 0; i < 3; i++)
            if (added_[i] != 0)
                result[i] =
                    tables_.channels[std::clamp(tables_.densities[paper[i]] + added_[i], 0, density_table_size - 1)];
        return result;
    }

private:
    const DensityTables& tables_;
    Channels added_;
};

// On clear ground ink is a colour with as much coverage as it needs to look, over white, as it would on paper.
uint32_t ink_on_layer(const Ink& ink, uint32_t pixel)
{
    constexpr int full = 255;
    const int clear = int(pixel >> 24);
    const Channels on_paint = ink.Over(channels_of(pixel));
    const Channels on_white = ink.Over({full, full, full});
    const int ink_coverage = full - *std::min_element(on_white.begin(), on_white.end());
    const int gained = clear * ink_coverage; // in 1/65025, as all below
    const int old = (full - clear) * full;
    const int coverage = old + gained;
    if (coverage == 0)
        return pixel;
    Channels mixed;
    for (size_t i = 0; i < 3; i++) {
        const int ink_light = clear * (on_white[i] - (full - ink_coverage)); // its colour times what it gains
        mixed[i] = std::clamp((old * on_paint[i] + ink_light * full + coverage / 2) / coverage, 0, full);
    }
    return pixel_from(uint32_t(full - (coverage + full / 2) / full), mixed);
}

} // namespace

void applyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, float amount)
{
    const DensityTables tables;
    for (int32_t i = 0; i < count; i++)
        if (wet[i] != 0)
            pixels[i] = pixel_from(pixels[i] >> 24, Ink(tables, wet[i], amount).Over(channels_of(pixels[i])));
}

void applyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, float amount)
{
    const DensityTables tables;
    for (int32_t i = 0; i < count; i++)
        if (wet[i] != 0)
            pixels[i] = ink_on_layer(Ink(tables, wet[i], amount), pixels[i]);
}
