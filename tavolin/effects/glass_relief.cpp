#include "tavolin/effects/glass_relief.h"

#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/strength_map.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace
{

// Two passes with smaller boxes look rounder than one; small radii need one only.
struct SofteningPasses {
    int count, reach;

    explicit SofteningPasses(Fixed softness)
    {
        const int radius = std::clamp(softness >> 16, 0, 500);
        count = radius <= 2 ? 1 : 2;
        reach = radius <= 2 ? radius : 71 * radius / 100;
    }
};

// More of the pixels that an effect changes a part of.
class AroundSurface : public EffectSurface
{
public:
    AroundSurface(const EffectSurface& inner, int margin)
        : EffectSurface(common_rect({to_short(inner.Area().top - margin), to_short(inner.Area().left - margin),
                                     to_short(inner.Area().bottom + margin), to_short(inner.Area().right + margin)},
                                    inner.Whole()),
                        inner.Whole(), inner.Origin()),
          m_inner(inner)
    {
    }

    void Read(int v, int h, std::span<uint32_t> pixels) const override { m_inner.Read(v, h, pixels); }
    void Write(int, int, std::span<uint32_t>) override {}
    bool Progress(float) override { return true; }
    bool IsPreview() const override { return m_inner.IsPreview(); }

private:
    const EffectSurface& m_inner;
};

StrengthSource strength_of(int16_t source)
{
    switch (GlassSource(source)) {
    case GlassSource::Paper:
        return StrengthSource::Paper;
    case GlassSource::Luminance:
        return StrengthSource::Luminance;
    case GlassSource::CloneLuminance:
        return StrengthSource::CloneLuminance;
    default:
        return StrengthSource(source);
    }
}

void read_clone_difference(const EffectSurface& surface, int v, std::span<int32_t> heights)
{
    std::vector<uint32_t> pixels(heights.size()), source(heights.size());
    surface.Read(v, surface.Area().left, pixels);
    clone_get(to_short(v + surface.Origin().v), to_short(surface.Area().left + surface.Origin().h),
              to_short(int(source.size())), source.data());
    std::ranges::transform(pixels, source, heights.begin(), [](uint32_t a, uint32_t b) {
        return (std::abs(red_of(a) - red_of(b)) + std::abs(green_of(a) - green_of(b)) +
                std::abs(blue_of(a) - blue_of(b))) /
               3;
    });
}

} // namespace

bool glass_source_exists(int16_t source)
{
    if (source == int16_t(GlassSource::CloneDifference) || source == int16_t(GlassSource::CloneLuminance))
        return clone_points().clone_source != nullptr;
    return source == int16_t(GlassSource::Paper) || source == int16_t(GlassSource::Luminance) ||
           (source >= int16_t(GlassSource::FirstChannel) && strength_source_exists(source));
}

GlassRelief::GlassRelief(const EffectSurface& surface, int16_t source, bool inverted, Fixed softness)
    : m_left(surface.Area().left), m_right(surface.Area().right)
{
    const SofteningPasses passes(softness);
    const AroundSurface around(surface, softness > 0 ? passes.count * passes.reach + 1 : 1);
    m_bounds = around.Area();
    m_heights.resize(size_t(Width()) * size_t(Height()));
    m_unit = softness > 0 ? softened_unit : 1;
    const bool turns = inverted != (source == int16_t(GlassSource::Paper)); // grain is deep where it is high
    const auto take = [&](int v, auto values) {
        std::ranges::transform(values, &m_heights[size_t(v - m_bounds.top) * size_t(Width())],
                               [&](int32_t value) { return (turns ? 255 - value : value) * m_unit; });
    };
    if (source == int16_t(GlassSource::CloneDifference)) {
        std::vector<int32_t> differences(size_t(Width()), 0);
        for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
            read_clone_difference(around, v, differences);
            take(v, std::span(differences));
        }
    } else {
        const StrengthMap values(around, int16_t(strength_of(source)));
#pragma omp parallel for schedule(static)
        for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
            take(v, values.Row(v));
    }
    for (int pass = 0; softness > 0 && pass < passes.count; ++pass)
        Soften(passes.reach);
}

std::span<const int32_t> GlassRelief::Row(int v) const
{
    const size_t row = size_t(std::max(v, int(m_bounds.top)) - m_bounds.top);
    const int end = std::min(m_right + 1, int(m_bounds.right));
    return {&m_heights[row * size_t(Width()) + size_t(m_left - m_bounds.left)], size_t(end - m_left)};
}

void GlassRelief::Soften(int reach)
{
    if (reach == 0)
        return;
    SoftenRows(reach);
    SoftenColumns(reach);
}

// Each height becomes the mean of those around it.
void GlassRelief::SoftenRows(int reach)
{
    const int width = Width(), last = width - 1;
#pragma omp parallel for schedule(static)
    for (int v = 0; v < Height(); ++v) {
        int32_t* const row = &m_heights[size_t(v) * size_t(width)];
        const std::vector<int32_t> before(row, row + width);
        const auto at = [&](int h) { return before[size_t(std::clamp(h, 0, last))]; };
        int32_t sum = 0;
        for (int h = -reach; h < reach; ++h)
            sum += at(h);
        for (int h = 0; h < width; ++h) {
            sum += at(h + reach);
            row[h] = sum / (2 * reach + 1);
            sum -= at(h - reach);
        }
    }
}

void GlassRelief::SoftenColumns(int reach)
{
    constexpr int columns = 64; // side by side
    const int width = Width(), last = Height() - 1;
#pragma omp parallel for schedule(dynamic)
    for (int left = 0; left < width; left += columns) {
        const int count = std::min(columns, width - left);
        std::vector<int32_t> before(size_t(count) * size_t(last + 1));
        for (int v = 0; v <= last; ++v)
            std::copy_n(&m_heights[size_t(v) * size_t(width) + size_t(left)], count,
                        &before[size_t(v) * size_t(count)]);
        std::array<int32_t, columns> sums = {};
        const auto add = [&](int v, int sign) {
            const int32_t* const row = &before[size_t(std::clamp(v, 0, last)) * size_t(count)];
            for (int h = 0; h < count; ++h)
                sums[size_t(h)] += sign * row[h];
        };
        for (int v = -reach; v < reach; ++v)
            add(v, 1);
        for (int v = 0; v <= last; ++v) {
            add(v + reach, 1);
            for (int h = 0; h < count; ++h)
                m_heights[size_t(v) * size_t(width) + size_t(left + h)] = sums[size_t(h)] / (2 * reach + 1);
            add(v - reach, -1);
        }
    }
}
