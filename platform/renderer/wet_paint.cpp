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
    Ink(const DensityTables& tables, uint32_t cell, float amount)
        : m_tables(tables), m_share(std::clamp(share_of_ink(cell, amount), 0.0f, 1.0f))
    {
        const Channels colour = channels_of(cell);
        for (size_t i = 0; i < 3; i++)
            m_added[i] = int(m_share * float(tables.densities[colour[i]]));
    }

    // A channel to which nothing is added keeps its exact value, which the tables alone would not.
    Channels Over(const Channels& paper) const
    {
        Channels result = paper;
        for (size_t i = 0; i < 3; i++)
            if (m_added[i] != 0)
                result[i] = ChannelOf(m_tables.densities[paper[i]] + m_added[i]);
        return result;
    }

    // Layers that take such paint multiply densities by coverage. So ink on clear ground keeps its own colour, and
    // covers by its share: it looks there as it would on paper.
    uint32_t OnLayer(uint32_t pixel) const
    {
        const int clear = int(pixel >> 24);
        const Channels paint = channels_of(pixel);
        if (clear == 0 || m_added == Channels{})
            return pixel_from(uint32_t(clear), Over(paint));
        const float old = 1 - float(clear) / 255;
        const float coverage = old + (1 - old) * m_share;
        Channels mixed;
        for (size_t i = 0; i < 3; i++)
            mixed[i] =
                ChannelOf(int((old * float(m_tables.densities[paint[i]]) + float(m_added[i])) / coverage + 0.5f));
        return pixel_from(uint32_t(255 * (1 - coverage) + 0.5f), mixed);
    }

private:
    int ChannelOf(int density) const { return m_tables.channels[std::clamp(density, 0, density_table_size - 1)]; }

    const DensityTables& m_tables;
    const float m_share;
    Channels m_added;
};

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
            pixels[i] = Ink(tables, wet[i], amount).OnLayer(pixels[i]);
}
