#include "tavolin/effects/aperture.h"

#include "bristlon/shared/pixels.h"
#include "platform/drawing/vectors.h"
#include "tavolin/document/rects.h"

#include <omp.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// Sums of a row's pixels from its beginning: the difference of two of them is the sum of what lies between. They may
// run over; the difference is right all the same.
enum Sum { kRed, kGreen, kBlue, kOpacity, kSumCount };
using Sums = std::array<std::vector<uint32_t>, kSumCount>;

[[FOR_WIDE_VECTORS]] void add_span(uint32_t* __restrict totals, const uint32_t* first, const uint32_t* end, int count)
{
#pragma omp simd
    for (int i = 0; i < count; ++i)
        totals[i] += end[i] - first[i];
}

class TileMeans
{
public:
    TileMeans(const EffectCopy& around, const Aperture& aperture, bool has_transparency)
        : m_around(around), m_aperture(aperture), m_has_transparency(has_transparency)
    {
    }

    void Begin(const Rect& tile)
    {
        const int reach = m_aperture.Reach();
        m_tile = tile;
        m_stride = size_t(rect_width(tile) + 2 * reach + 1);
        const size_t size = m_stride * size_t(rect_height(tile) + 2 * reach);
        for (int sum = 0; sum < SumCount(); ++sum)
            m_sums[size_t(sum)].resize(size);
        for (int v = tile.top - reach; v < tile.bottom + reach; ++v)
            SumRow(v);
    }

    std::span<const uint32_t> Row(int v)
    {
        const int width = rect_width(m_tile);
        for (int sum = 0; sum < SumCount(); ++sum) {
            std::vector<uint32_t>& totals = m_totals[size_t(sum)];
            totals.assign(size_t(width), 0);
            for (const Aperture::Span& span : m_aperture.Spans()) {
                const uint32_t* const first =
                    &m_sums[size_t(sum)][RowPlace(v + span.v) + size_t(m_aperture.Reach() + span.h)];
                add_span(totals.data(), first, first + span.count, width);
            }
        }
        m_means.resize(size_t(width));
        for (size_t i = 0; i < m_means.size(); ++i)
            m_means[i] = m_has_transparency ? MeanByOpacity(i) : Mean(i);
        return m_means;
    }

private:
    int SumCount() const { return m_has_transparency ? kSumCount : kOpacity; }
    size_t RowPlace(int v) const { return size_t(v - m_tile.top + m_aperture.Reach()) * m_stride; }

    void SumRow(int v)
    {
        const Rect& bounds = m_around.Bounds();
        const uint32_t* const pixels = m_around.Row(std::clamp<int>(v, bounds.top, bounds.bottom - 1));
        const int first = m_tile.left - m_aperture.Reach() - bounds.left, last = rect_width(bounds) - 1;
        std::array<uint32_t, kSumCount> sums = {};
        for (size_t i = 0, place = RowPlace(v); i < m_stride; ++i, ++place) {
            for (int sum = 0; sum < SumCount(); ++sum)
                m_sums[size_t(sum)][place] = sums[size_t(sum)];
            const uint32_t pixel = pixels[std::clamp(first + int(i), 0, last)];
            const uint32_t opacity = m_has_transparency ? 255 - (pixel >> 24) : 1;
            sums[kRed] += opacity * uint32_t(red_of(pixel));
            sums[kGreen] += opacity * uint32_t(green_of(pixel));
            sums[kBlue] += opacity * uint32_t(blue_of(pixel));
            sums[kOpacity] += opacity;
        }
    }

    // Floating-point numbers hold such quotients exactly, and divide faster.
    uint32_t Mean(size_t i) const
    {
        const auto count = float(m_aperture.PixelCount()), half = float(m_aperture.PixelCount() / 2);
        const auto mean = [=](const std::vector<uint32_t>& totals) {
            return int32_t((float(int32_t(totals[i])) + half) / count);
        };
        return pack_pixel(0, mean(m_totals[kRed]), mean(m_totals[kGreen]), mean(m_totals[kBlue]));
    }

    uint32_t MeanByOpacity(size_t i) const
    {
        const uint32_t opacity = m_totals[kOpacity][i];
        if (opacity == 0)
            return 0xFF000000;
        const auto mean = [=](const std::vector<uint32_t>& totals) {
            return int32_t((double(totals[i]) + opacity / 2) / opacity);
        };
        const uint32_t count = uint32_t(m_aperture.PixelCount());
        return pack_pixel(int32_t(255 - (opacity + count / 2) / count), mean(m_totals[kRed]), mean(m_totals[kGreen]),
                          mean(m_totals[kBlue]));
    }

    const EffectCopy& m_around;
    const Aperture& m_aperture;
    const bool m_has_transparency;
    Rect m_tile = {};
    size_t m_stride = 0;
    Sums m_sums, m_totals;
    std::vector<uint32_t> m_means;
};

} // namespace

Aperture::Aperture(float radius, float angle, float thinness)
{
    radius = std::clamp(radius, 0.0f, largest);
    thinness = std::clamp(thinness, 0.01f, 1.0f);
    if (radius < 1) {
        m_spans = {{0, 0, 1}};
        m_pixel_count = 1;
        return;
    }
    thinness = std::max(thinness, 0.99f / radius); // thinner ones would pass between most pixels on their way
    if (thinness == 1)
        angle = 0; // which would not matter but for rounding
    const float cosine = std::cos(angle), sine = std::sin(angle);
    const float across = cosine * cosine + sine * sine / (thinness * thinness);
    const float slant = sine * cosine * (1 - 1 / (thinness * thinness)) / across;
    const float widest = radius * radius / across;
    const float narrowing = 1 / (thinness * thinness * across * across);
    const int last = int(radius);
    for (int v = -last; v <= last; ++v) {
        const float square = widest - float(v * v) * narrowing;
        if (square < 0)
            continue;
        const float middle = float(v) * slant, half = std::sqrt(square);
        // Rows below the middle are those above it turned around, or the picture would wander to one side.
        const float left = v > 0 ? std::ceil(middle - half) : std::floor(middle - half);
        const float right = v > 0 ? std::ceil(middle + half) : std::floor(middle + half);
        const int end = int(right) + 1, first = v == 0 ? 1 - end : int(left);
        m_spans.push_back({v, first, end - first});
        m_pixel_count += end - first;
        m_reach = std::max({m_reach, std::abs(v), std::abs(first), end - 1});
    }
}

bool change_by_means(EffectSurface& surface, const EffectCopy& around, const Aperture& aperture, const UseMeans& use)
{
    std::vector<TileMeans> means(size_t(omp_get_max_threads()), TileMeans(around, aperture, surface.HasTransparency()));
    return change_tiles(surface, [&](const Rect& tile) {
        TileMeans& of_tile = means[size_t(omp_get_thread_num())];
        of_tile.Begin(tile);
        std::array<uint32_t, tile_side> buffer;
        const std::span<uint32_t> pixels(buffer.data(), size_t(rect_width(tile)));
        for (int v = tile.top; v < tile.bottom; ++v) {
            surface.Read(v, tile.left, pixels);
            use({v, tile.left, pixels}, of_tile.Row(v));
            surface.Write(v, tile.left, pixels);
        }
    });
}

bool average_within(EffectSurface& surface, const Aperture& aperture)
{
    const EffectCopy around(surface, aperture.Reach());
    return change_by_means(surface, around, aperture, [](const EffectRow& row, std::span<const uint32_t> means) {
        std::ranges::copy(means, row.pixels.begin());
    });
}

namespace
{

int lightness_in(uint32_t hls)
{
    return int(hls >> 8 & 0xFF);
}

// `change(lightness, mean)` gives the new lightness, which may lie out of range.
template <class Change>
bool change_lightness(EffectSurface& surface, const Aperture& aperture, const Change& change)
{
    EffectCopy around(surface, aperture.Reach());
    const int width = around.Width();
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = around.Bounds().top; v < around.Bounds().bottom; ++v)
        std::transform(around.Row(v), around.Row(v) + width, around.Row(v), [](uint32_t pixel) {
            return (pixel & 0xFF000000) | uint32_t(lightness_in(rgb_to_hls(pixel))) * 0x010101;
        });
    return change_by_means(surface, around, aperture, [&](const EffectRow& row, std::span<const uint32_t> means) {
        std::ranges::transform(row.pixels, means, row.pixels.begin(), [&](uint32_t pixel, uint32_t mean) {
            const uint32_t hls = rgb_to_hls(pixel);
            const int before = lightness_in(hls), after = std::clamp(change(before, blue_of(mean)), 0, 255);
            return before == after ? pixel : hls_to_rgb((hls & ~0xFF00u) | uint32_t(after) << 8);
        });
    });
}

} // namespace

bool high_pass_within(EffectSurface& surface, const Aperture& aperture)
{
    return change_lightness(surface, aperture, [](int lightness, int mean) { return lightness - mean + 128; });
}

bool sharpen_within(EffectSurface& surface, const Aperture& aperture, const SharpenAmounts& amounts)
{
    const auto weight = [](float amount) { return int(std::clamp(amount, 0.0f, 1.0f) * 256); };
    const int highlight = weight(amounts.highlight), shadow = weight(amounts.shadow);
    return change_lightness(surface, aperture, [=](int lightness, int mean) {
        const int difference = lightness - mean;
        return lightness + (difference * (difference > 0 ? highlight : shadow) >> 8);
    });
}
