#pragma once

#include "bristlon/host/brush_state.h"
#include "bristlon/shared/pixels.h"
#include "platform/renderer/density_tables.h"

#include <algorithm>

namespace bristlon
{

// The three densities of a colour.
struct ColorDensities {
    int32_t red, green, blue;
};

// Channel values as optical densities and back, by the brush state's two tables.
class Densities
{
public:
    explicit Densities(const BrushStateRec& state)
        : m_absorption(state.absorption_table), m_channel(state.density_table)
    {
    }

    int32_t Of(int32_t channel) const { return m_absorption[channel]; }
    ColorDensities Of(uint32_t color) const { return {Of(red_of(color)), Of(green_of(color)), Of(blue_of(color))}; }
    int32_t Channel(int32_t density) const { return m_channel[std::clamp(density, 0, density_table_size - 1)]; }

    // The colour with each density changed by `change(density, brush density)`; the top byte is 0.
    template <class Change>
    uint32_t Changed(uint32_t color, const ColorDensities& brush, const Change& change) const
    {
        return pack_pixel(0, Channel(change(Of(red_of(color)), brush.red)),
                          Channel(change(Of(green_of(color)), brush.green)),
                          Channel(change(Of(blue_of(color)), brush.blue)));
    }

private:
    const int16_t* m_absorption;
    const uint8_t* m_channel;
};

} // namespace bristlon
