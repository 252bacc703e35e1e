#pragma once

#include "tavolin/effects/mosaic/mosaic.h"

#include <array>
#include <cstdint>

// Colours like those that it was shown: between the darkest and the lightest, the greyest and the purest, and of hues
// outside the longest stretch of the colour circle where none was.
class ColourFamily
{
public:
    void Add(uint32_t colour);
    bool Has(uint32_t colour) const;

private:
    bool HasHue(uint8_t hue) const;

    struct Range {
        uint8_t least = 255, most = 0;

        void Add(uint8_t value);
        bool Has(uint8_t value) const { return value >= least && value <= most; }
    };
    Range m_lightness, m_saturation;
    std::array<bool, 256> m_hues = {};
};

// Selects a tile, and all of the family that one can reach from it over neighbours of the family. No other stays
// selected.
void select_family(Mosaic& mosaic, const OwnedTile& start, const ColourFamily& family);
