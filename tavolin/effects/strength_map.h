#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <span>
#include <vector>

// How strongly an effect works at each place: the "using" of its settings. Menu 93 offers these sources, and behind a
// line the channels of the document; see EffectDialog::AddStrengthPopup.
enum class StrengthSource : int16_t {
    Uniform = 1,
    Paper = 2,     // its grain
    Luminance = 3, // of the picture itself
    CloneLuminance = 4,
    FirstChannel = 6,
};

// The same source as a choice in a menu that lacks the first ones: its channels begin at `first_channel`, and what
// stands before them ends alike.
int16_t strength_source_of_choice(int16_t choice, int16_t first_channel);

// Whether there is a clone source or such a channel. Scripts name what may be gone.
bool strength_source_exists(int16_t source);

// Another one in place of a clone source that is gone; the rest stay.
int16_t strength_source_at_hand(int16_t source, StrengthSource instead = StrengthSource::Paper);

// A value for each pixel of the area, taken before the effect begins: 0 nothing, 255 all of it.
class StrengthMap
{
public:
    StrengthMap(const EffectSurface& surface, int16_t source);                   // uniform: no values are kept
    StrengthMap(const EffectSurface& surface, int16_t source, const Rect& area); // of another area

    std::span<const uint8_t> Row(int v) const; // of the area; empty when it is the same everywhere

private:
    Rect m_area;
    std::vector<uint8_t> m_values;
};

// Changes every pixel by `change(pixel)`, or by `change(pixel, strength)` where strengths differ.
template <class Change>
bool change_with_strength(EffectSurface& surface, int16_t source, const Change& change)
{
    const StrengthMap strengths(surface, source);
    return change_rows(surface, [&](const EffectRow& row) {
        const std::span<const uint8_t> values = strengths.Row(row.v);
        for (size_t i = 0; i < row.pixels.size(); ++i)
            row.pixels[i] = values.empty() ? change(row.pixels[i]) : change(row.pixels[i], values[i]);
    });
}
