#pragma once

#include <cstdint>
#include <span>

// Paint on the mixer's pad: 0xAARRGGBB, AA = 255 opaque, and colours that alpha has not been multiplied into.

inline constexpr int mixer_side = 1600; // of the pad, in pixels
inline constexpr int channel_shifts[] = {0, 8, 16};

constexpr uint32_t channel(uint32_t colour, int shift)
{
    return colour >> shift & 0xFF;
}
constexpr uint32_t alpha_of(uint32_t paint)
{
    return paint >> 24;
}

// What is seen of the paint where it lies on a background.
uint32_t blend_over_background(uint32_t paint, uint32_t background);

// A layer of paint on another one.
uint32_t paint_over(uint32_t below, uint32_t above);

// Between four neighbours; the fractions, 0 to 1, tell how near the right ones and the lower ones are.
struct PaintCorners {
    uint32_t top_left, top_right, bottom_left, bottom_right;
};
uint32_t bilinear_sample(const PaintCorners& corners, float across, float down);

// The mean of many pixels; what has more paint counts more.
class PaintAverage
{
public:
    void Add(std::span<const uint32_t> pixels);
    uint32_t Colour() const; // 0 where there is no paint

private:
    uint64_t m_red = 0, m_green = 0, m_blue = 0, m_alpha = 0, m_count = 0;
};
