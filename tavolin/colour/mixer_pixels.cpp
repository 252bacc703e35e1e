#include "tavolin/colour/mixer_pixels.h"

#include <algorithm>
#include <utility>

uint32_t blend_over_background(uint32_t paint, uint32_t background)
{
    const int alpha = int(alpha_of(paint));
    if (alpha == 0)
        return background;
    if (alpha == 255)
        return paint;
    uint32_t result = background & 0xFF000000;
    for (const int shift : channel_shifts) {
        const int below = int(channel(background, shift)), above = int(channel(paint, shift));
        result |= uint32_t(below + ((above - below + 1) * alpha >> 8)) << shift;
    }
    return result;
}

uint32_t paint_over(uint32_t below, uint32_t above)
{
    if (alpha_of(above) == 0)
        return below;
    if (alpha_of(above) == 255 || alpha_of(below) == 0)
        return above;
    if (alpha_of(below) == 255)
        return blend_over_background(above, below);
    const uint32_t lower = alpha_of(below) * 257, upper = alpha_of(above) * 257;
    const uint32_t alpha = lower + uint32_t(uint64_t(65535 - lower) * (upper + 1) >> 16);
    const uint32_t lower_share = uint32_t(uint64_t(lower) * (65535 - upper) >> 16);
    uint32_t result = alpha >> 8 << 24;
    for (const int shift : channel_shifts) {
        const uint64_t sum = uint64_t(channel(below, shift)) * lower_share + uint64_t(channel(above, shift)) * upper;
        result |= uint32_t((sum + alpha / 2) / alpha) << shift; // painting again changes no colour
    }
    return result;
}

uint32_t bilinear_sample(const PaintCorners& corners, float across, float down)
{
    const std::pair<uint32_t, float> weighted[] = {{corners.top_left, (1 - across) * (1 - down)},
                                                   {corners.top_right, across * (1 - down)},
                                                   {corners.bottom_left, (1 - across) * down},
                                                   {corners.bottom_right, across * down}};
    constexpr float no_paint = 0.000001f;
    float total = 0, sums[3] = {};
    for (const auto& [colour, share] : weighted) {
        const float weight = share * float(alpha_of(colour)) / 255;
        total += weight;
        for (int i = 0; i < 3; ++i)
            sums[i] += weight * float(channel(colour, channel_shifts[i]));
    }
    if (total <= no_paint)
        return 0;
    constexpr float rounding = 0.001f; // a colour among its like stays what it is
    uint32_t result = uint32_t(std::min(total * 255 + rounding, 255.0f)) << 24;
    for (int i = 0; i < 3; ++i)
        result |= uint32_t(std::min(sums[i] / total + rounding, 255.0f)) << channel_shifts[i];
    return result;
}

void PaintAverage::Add(std::span<const uint32_t> pixels)
{
    for (const uint32_t pixel : pixels) {
        const uint32_t weight = alpha_of(pixel);
        m_red += weight * channel(pixel, 16);
        m_green += weight * channel(pixel, 8);
        m_blue += weight * channel(pixel, 0);
        m_alpha += weight;
    }
    m_count += pixels.size();
}

uint32_t PaintAverage::Colour() const
{
    if (m_alpha == 0)
        return 0;
    return uint32_t(m_alpha / m_count << 24 | m_red / m_alpha << 16 | m_green / m_alpha << 8 | m_blue / m_alpha);
}
