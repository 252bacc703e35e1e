#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// The pixels that an effect mixes around each one: a circle, or an ellipse that lies at an angle.
class Aperture
{
public:
    static constexpr float largest = 100;

    // The radius in pixels; below 1 there is the pixel alone. The angle in radians, counter-clockwise from the
    // horizontal; thinness is the width of the ellipse, from 0.01 to 1, where it is a circle.
    explicit Aperture(float radius, float angle = 0, float thinness = 1);

    struct Span {
        int v, h; // from the pixel in the middle
        int count;
    };
    std::span<const Span> Spans() const { return m_spans; } // from top to bottom
    int PixelCount() const { return m_pixel_count; }
    int Reach() const { return m_reach; } // no pixel lies farther away, in any direction

private:
    std::vector<Span> m_spans;
    int m_pixel_count = 0;
    int m_reach = 0;
};

// The mean of the pixels within the aperture around each one, for all rows of the surface's area or parts of them.
// `around` has the pixels, with a margin of the aperture's reach. Clear ones give no colour. False: stopped.
using UseMeans = std::function<void(const EffectRow& row, std::span<const uint32_t> means)>;
bool change_by_means(EffectSurface& surface, const EffectCopy& around, const Aperture& aperture, const UseMeans& use);

// Every pixel becomes that mean.
bool average_within(EffectSurface& surface, const Aperture& aperture);

// Of the lightness alone; hue and saturation stay.
bool high_pass_within(EffectSurface& surface, const Aperture& aperture); // differences from the mean, on middle grey
struct SharpenAmounts {
    float highlight = 1, shadow = 1; // where a pixel is lighter than the mean, and where it is darker; 0 to 1
};
bool sharpen_within(EffectSurface& surface, const Aperture& aperture, const SharpenAmounts& amounts);
