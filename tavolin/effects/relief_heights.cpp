#include "tavolin/effects/relief_heights.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/surroundings.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace
{

// Two passes with smaller boxes look rounder than one; small radii need one only.
struct SofteningPasses {
    int count, reach;

    explicit SofteningPasses(Fixed softness)
    {
        const int radius = std::clamp(softness >> 16, 0, 500);
        count = radius == 0 ? 0 : radius <= 2 ? 1 : 2;
        reach = radius <= 2 ? radius : 71 * radius / 100;
    }
};

// Differences are those of three channels, one on top of the other. Only what is inverted fits between 0 and 255.
int steps_of(int16_t source, bool inverted)
{
    return source == int16_t(HeightSource::CloneDifference) && !inverted ? 3 : 1;
}

// The same source among those of strengths, which have no differences.
int16_t strength_source(int16_t source)
{
    return source == int16_t(HeightSource::Paper) ? int16_t(StrengthSource::Paper) : source;
}

} // namespace

bool height_source_exists(int16_t source)
{
    const bool differs = source == int16_t(HeightSource::CloneDifference);
    return strength_source_exists(strength_source(differs ? int16_t(HeightSource::CloneLuminance) : source));
}

ReliefHeights::ReliefHeights(const EffectSurface& surface, int16_t source, bool inverted, Fixed softness)
    : ReliefHeights(surface, surface.Area(), source, inverted, softness)
{
}

ReliefHeights::ReliefHeights(const EffectSurface& surface, const Rect& area, int16_t source, bool inverted,
                             Fixed softness)
    : m_left(area.left),
      m_right(area.right),
      m_steps(steps_of(source, inverted)),
      m_unit((softness > 0 ? softened_unit : 1) * m_steps)
{
    const SofteningPasses passes(softness);
    m_bounds = common_rect(with_margin(area, passes.count * passes.reach + 1), surface.Whole());
    m_heights = std::make_unique_for_overwrite<int32_t[]>(size_t(Width() + 1) * size_t(Height()));
    if (source == int16_t(HeightSource::CloneDifference))
        TakeDifference(surface);
    else if (source == int16_t(HeightSource::Luminance))
        TakeLuminance(surface);
    else
        Take(surface, source);
    if (inverted != (source == int16_t(HeightSource::Paper))) // grain is deep where it is high
        Invert();
    for (int pass = 0; pass < passes.count; ++pass) {
        SoftenRows(passes.reach);
        SoftenColumns(passes.reach);
    }
    AddLastColumn();
}

std::span<const int32_t> ReliefHeights::Row(int v) const
{
    return {RowAt(std::clamp(v - m_bounds.top, 0, Height() - 1)) + (m_left - m_bounds.left),
            size_t(m_right + 1 - m_left)};
}

// --- From the source

void ReliefHeights::Take(const EffectSurface& surface, int16_t source)
{
    const StrengthMap values(surface, strength_source(source), m_bounds);
#pragma omp parallel for schedule(static)
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
        std::ranges::transform(values.Row(v), RowAt(v - m_bounds.top),
                               [unit = m_unit](uint8_t value) { return unit * value; });
}

// As fine as the colours are: steps between whole greys would show as terraces.
void ReliefHeights::TakeLuminance(const EffectSurface& surface)
{
    ThreadErrors errors;
#pragma omp parallel
    {
        std::vector<uint32_t> pixels;
        errors.Try([&] { pixels.resize(size_t(Width())); });
#pragma omp for schedule(static)
        for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
            errors.Try([&] {
                surface.Read(v, m_bounds.left, pixels);
                std::ranges::transform(pixels, RowAt(v - m_bounds.top), [unit = m_unit](uint32_t pixel) {
                    return (30 * red_of(pixel) + 59 * green_of(pixel) + 11 * blue_of(pixel)) * unit / 100;
                });
            });
    }
    errors.Rethrow();
}

void ReliefHeights::TakeDifference(const EffectSurface& surface)
{
    const Point origin = surface.Origin();
    std::vector<uint32_t> pixels(static_cast<size_t>(Width())), others(pixels.size());
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
        surface.Read(v, m_bounds.left, pixels);
        for_each_repeated_run(surface, v, m_bounds.left, Width(), [&](int row, int h, int before, int count) {
            clone_get(to_short(row + origin.v), to_short(h + origin.h), to_short(count), &others[size_t(before)]);
        });
        std::ranges::transform(pixels, others, RowAt(v - m_bounds.top), [unit = m_unit](uint32_t a, uint32_t b) {
            return (std::abs(red_of(a) - red_of(b)) + std::abs(green_of(a) - green_of(b)) +
                    std::abs(blue_of(a) - blue_of(b))) *
                   unit / 3;
        });
    }
}

void ReliefHeights::Invert()
{
#pragma omp parallel for schedule(static)
    for (int v = 0; v < Height(); ++v)
        for (int32_t& height : std::span(RowAt(v), size_t(Width())))
            height = 255 * m_unit - height;
}

void ReliefHeights::AddLastColumn()
{
    for (int v = 0; v < Height(); ++v)
        RowAt(v)[Width()] = RowAt(v)[Width() - 1];
}

// --- Softening: each height becomes the mean of those around it. Down the columns, sums are so small that single
// numbers are exact, or nearly.

void ReliefHeights::SoftenRows(int reach)
{
    const int width = Width();
    ThreadErrors errors;
#pragma omp parallel
    {
        std::vector<int32_t> before, after;
        errors.Try([&] {
            before.resize(size_t(width + 2 * reach));
            after.resize(before.size());
        });
#pragma omp for schedule(static)
        for (int v = 0; v < Height(); ++v)
            errors.Try([&] {
                int32_t* const row = RowAt(v);
                std::copy_n(row, width, &before[size_t(reach)]);
                std::fill_n(before.begin(), reach, row[0]);
                std::fill_n(before.end() - reach, reach, row[width - 1]);
                box_filter_row(2 * reach + 1, before, after);
                std::copy_n(&after[size_t(reach)], width, row);
            });
    }
    errors.Rethrow();
}

void ReliefHeights::SoftenColumns(int reach)
{
    constexpr int columns = 32; // side by side
    const int width = Width(), height = Height();
    const float share = 1 / float(2 * reach + 1);
    ThreadErrors errors;
#pragma omp parallel
    {
        std::vector<std::array<int32_t, columns>> before;
        errors.Try([&] { before.resize(size_t(height)); });
#pragma omp for schedule(dynamic)
        for (int left = 0; left < width; left += columns)
            errors.Try([&] {
                const int count = std::min(columns, width - left);
                for (int v = 0; v < height; ++v)
                    std::copy_n(RowAt(v) + left, count, before[size_t(v)].begin());
                std::array<int32_t, columns> sums = {};
                const auto add = [&](int v, int32_t sign) {
                    const auto& row = before[size_t(std::clamp(v, 0, height - 1))];
                    for (size_t h = 0; h < columns; ++h)
                        sums[h] += sign * row[h];
                };
                for (int v = -reach; v < reach; ++v)
                    add(v, 1);
                for (int v = 0; v < height; ++v) {
                    add(v + reach, 1);
                    std::array<int32_t, columns> means;
                    for (size_t h = 0; h < columns; ++h)
                        means[h] = int32_t(float(sums[h]) * share);
                    std::copy_n(means.begin(), count, RowAt(v) + left);
                    add(v - reach, -1);
                }
            });
    }
    errors.Rethrow();
}
