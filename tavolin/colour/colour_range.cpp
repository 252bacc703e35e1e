#include "tavolin/colour/colour_range.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/colour/fine_hues.h"

#include <cstdlib>

namespace
{

constexpr Fixed one = 0x10000;

// How much a value that lies so far away belongs to a band; 12-bit numbers.
Fixed band_weight(int distance, int width, int feather)
{
    const int away = std::abs(distance);
    if (away > width + feather)
        return 0;
    if (away < width - feather || feather == 0)
        return one;
    const Fixed r = FixRatio(int16_t(away - (width - feather)), int16_t(2 * feather));
    const Fixed square = FixMul(r, r);
    return 2 * FixMul(square, r) - 3 * square + one;
}

struct Band {
    int width, feather;

    explicit Band(const ColourBand& band)
        : width(int(int64_t(band.width) * 4095 >> 16)),
          feather(int(int64_t(FixMul(band.feather, band.width)) * 4095 >> 16))
    {
    }
    Fixed Weight(int distance) const { return band_weight(distance, width, feather); }
};

} // namespace

ColourRangeWeights::ColourRangeWeights(const ColourRange& range)
{
    const hls12_color middle = rgb_to_hls12(range.colour);
    const Band hue(range.hue), saturation(range.saturation), lightness(range.lightness);
    for (int i = 0; i < steps; ++i) {
        const int around = ((i - middle.hue + steps / 2 - 1) & (steps - 1)) - (steps / 2 - 1);
        m_hue[size_t(i)] = hue.Weight(around);
        m_saturation[size_t(i)] = saturation.Weight(i - middle.saturation);
        m_lightness[size_t(i)] = lightness.Weight(i - middle.lightness);
    }
}

Fixed ColourRangeWeights::Of(uint32_t pixel) const
{
    const hls12_color colour = rgb_to_hls12(pixel);
    return FixMul(FixMul(m_hue[colour.hue], m_saturation[colour.saturation]), m_lightness[colour.lightness]);
}
