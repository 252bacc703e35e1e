#include "tavolin/effects/mosaic/tile_selection.h"

#include "bristlon/shared/pixels.h"

#include <algorithm>

namespace
{

struct Tone {
    uint8_t hue, saturation, lightness;

    explicit Tone(uint32_t colour)
    {
        const uint32_t hls = rgb_to_hls(colour & 0xFFFFFF);
        hue = uint8_t(hls >> 24);
        saturation = uint8_t(hls >> 16);
        lightness = uint8_t(hls >> 8);
    }
    bool HasSaturation() const { return lightness > 0 && lightness < 255; }
    bool HasHue() const { return HasSaturation() && saturation > 0; }
};

bool are_neighbours(const MosaicTile& a, const MosaicTile& b)
{
    return bounds_meet(a.outline.Bounds(), b.outline.Bounds());
}

} // namespace

void ColourFamily::Range::Add(uint8_t value)
{
    least = std::min(least, value);
    most = std::max(most, value);
}

void ColourFamily::Add(uint32_t colour)
{
    const Tone tone(colour);
    m_lightness.Add(tone.lightness);
    if (tone.HasSaturation())
        m_saturation.Add(tone.saturation);
    if (tone.HasHue())
        m_hues[tone.hue] = true;
}

bool ColourFamily::Has(uint32_t colour) const
{
    const Tone tone(colour);
    return m_lightness.Has(tone.lightness) && (!tone.HasSaturation() || m_saturation.Has(tone.saturation)) &&
           (!tone.HasHue() || HasHue(tone.hue));
}

bool ColourFamily::HasHue(uint8_t hue) const
{
    int longest = 0, longest_start = 0, run = 0;
    for (int i = 0; i < 512; ++i) { // twice around, for stretches across the end
        run = m_hues[size_t(i & 255)] ? 0 : run + 1;
        if (run > longest) {
            longest = run;
            longest_start = i - run + 1;
        }
    }
    return longest < 256 && ((hue - longest_start) & 255) >= longest;
}

void select_family(Mosaic& mosaic, const OwnedTile& start, const ColourFamily& family)
{
    std::vector<MosaicTile*> others;
    for (const OwnedTile& tile : mosaic.Tiles()) {
        tile->selected = false;
        if (tile != start && !tile->is_edge && family.Has(tile->colour))
            others.push_back(tile.get());
    }
    start->selected = true;
    std::vector<const MosaicTile*> reached = {start.get()};
    while (!reached.empty()) {
        const MosaicTile& tile = *reached.back();
        reached.pop_back();
        std::erase_if(others, [&](MosaicTile* other) {
            if (!are_neighbours(*other, tile))
                return false;
            other->selected = true;
            reached.push_back(other);
            return true;
        });
    }
}
