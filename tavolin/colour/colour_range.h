#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

// Colours that lie near another one: in soft bands around its hue, saturation and lightness.

struct ColourBand {
    Fixed width = 0x10000;   // half of it, of all values that there are; up to 2
    Fixed feather = 0x10000; // the part of the width that is soft, up to 1

    friend bool operator==(const ColourBand&, const ColourBand&) = default;
};

struct ColourRange {
    uint32_t colour = 0; // 0x00RRGGBB
    ColourBand hue = {0x10000 / 5, 0x10000};
    ColourBand saturation, lightness;
};

class ColourRangeWeights
{
public:
    explicit ColourRangeWeights(const ColourRange& range);
    Fixed Of(uint32_t pixel) const; // 1: in the middle of the range, 0: outside

private:
    static constexpr int steps = 4096;
    std::array<Fixed, steps> m_hue, m_saturation, m_lightness;
};
