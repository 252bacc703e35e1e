#pragma once

#include "tavolin/effects/effect_surface.h"

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>
#include <span>

// Turns the hues of a picture and changes how strong and how light its colours are.
struct ColourAdjustment {
    Fixed hue = 0;                   // a part of the colour circle, from -0.5 to 0.5
    Fixed saturation = 0, value = 0; // exponents, up to about 1.4 on either side

    friend bool operator==(const ColourAdjustment&, const ColourAdjustment&) = default;
};

class ColourAdjuster
{
public:
    explicit ColourAdjuster(const ColourAdjustment& adjustment);

    void Adjust(std::span<uint32_t> pixels) const;
    uint32_t Adjusted(uint32_t pixel) const;
    uint32_t Adjusted(uint32_t pixel, uint8_t strength) const; // 255: all of it

private:
    static constexpr int steps = 4096;
    using Curve = std::array<uint16_t, steps>;
    static Curve PowerCurve(Fixed exponent);

    const Fixed m_hue;
    Curve m_saturation, m_value;
};

// `using` is a StrengthSource or a channel. The adjustment is looked at when the effect runs.
EffectWork adjust_colors(const ColourAdjustment& adjustment, const int16_t& source);

void adjust_colors_command();
