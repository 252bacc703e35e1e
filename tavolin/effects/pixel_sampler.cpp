#include "tavolin/effects/pixel_sampler.h"

#include <algorithm>

namespace
{

constexpr uint32_t clear = 0xFFFFFFFF;
constexpr uint32_t whole = 256; // a step from one pixel to the next

// Also for what is no number.
double within(double value, double least, double most)
{
    return value > least ? std::min(value, most) : least;
}

// Two channels at a time.
uint32_t mix(uint32_t a, uint32_t b, uint32_t part)
{
    constexpr uint32_t even = 0x00FF00FF, half = 0x00800080;
    const auto channels = [=](uint32_t from, uint32_t to) {
        return ((from & even) * (whole - part) + (to & even) * part + half) >> 8 & even;
    };
    return channels(a, b) | channels(a >> 8, b >> 8) << 8;
}

} // namespace

uint32_t PixelSampler::Nearest(double x, double y) const
{
    const Rect& bounds = m_copy.Bounds();
    const int from_left = int(within(x, bounds.left, bounds.right - 1) - bounds.left);
    const int from_top = int(within(y, bounds.top, bounds.bottom - 1) - bounds.top);
    return m_copy.Row(bounds.top + from_top)[from_left];
}

uint32_t PixelSampler::Between(double x, double y) const
{
    const Rect& bounds = m_copy.Bounds();
    const double from_left = within(x - 0.5, bounds.left, bounds.right - 1) - bounds.left;
    const double from_top = within(y - 0.5, bounds.top, bounds.bottom - 1) - bounds.top;
    const int h = int(from_left), v = int(from_top);
    const uint32_t across = uint32_t((from_left - h) * whole + 0.5), down = uint32_t((from_top - v) * whole + 0.5);
    const int right = h + 1 < m_copy.Width() ? 1 : 0;
    const uint32_t* const row = m_copy.Row(bounds.top + v) + h;
    const uint32_t* const below = bounds.top + v + 1 < bounds.bottom ? row + m_copy.Width() : row;
    const uint32_t a = row[0], b = row[right], c = below[0], d = below[right];
    if (((a ^ b) | (a ^ c) | (a ^ d)) >> 24 == 0)
        return mix(mix(a, b, across), mix(c, d, across), down);
    PixelMean mean;
    mean.Add(a, (whole - across) * (whole - down));
    mean.Add(b, across * (whole - down));
    mean.Add(c, (whole - across) * down);
    mean.Add(d, across * down);
    return mean.Colour();
}

uint32_t PixelMean::Colour() const
{
    if (m_opacity == 0)
        return clear;
    const auto channel = [this](uint64_t sum) { return uint32_t((sum + m_opacity / 2) / m_opacity); };
    const uint32_t opacity = uint32_t((m_opacity + m_weight / 2) / m_weight);
    return (255 - opacity) << 24 | channel(m_red) << 16 | channel(m_green) << 8 | channel(m_blue);
}
