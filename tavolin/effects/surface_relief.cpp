#include "tavolin/effects/surface_relief.h"

#include "bristlon/store/clone.h"
#include "platform/renderer/impasto.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/strength_map.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

namespace
{

constexpr Fixed most_soften = 50 * 0x10000;

// Whole radii only: one pass of the smallest ones, two of larger ones.
struct Passes {
    int radius, count;
};

Passes passes_for(Fixed soften)
{
    const int radius = std::clamp(soften, 0, most_soften) >> 16;
    return radius <= 2 ? Passes{radius, radius > 0} : Passes{71 * radius / 100, 2};
}

// The same source among those of strengths, which have no differences.
int16_t strength_source(int16_t source)
{
    return source == SurfaceTexture::kPaper ? int16_t(StrengthSource::Paper) : source;
}

// Where a row or column goes on beyond its ends: at the other one, or as it ended.
int place_within(int place, int count, bool wraps)
{
    return wraps ? (place % count + count) % count : std::clamp(place, 0, count - 1);
}

// The means of 2 * radius + 1 values each.
void soften_row(int32_t* row, int count, int radius, bool wraps, std::vector<int32_t>& padded)
{
    padded.resize(size_t(count + 2 * radius + 1));
    std::copy_n(row, count, padded.begin() + radius);
    for (int i = 0; i <= radius; ++i) {
        padded[size_t(radius - i)] = row[place_within(-i, count, wraps)];
        padded[size_t(radius + count + i)] = row[place_within(count + i, count, wraps)];
    }
    const int width = 2 * radius + 1;
    int32_t sum = 0;
    for (int i = 0; i < width; ++i)
        sum += padded[size_t(i)];
    for (int i = 0; i < count; ++i) {
        row[i] = sum / width;
        sum += padded[size_t(i + width)] - padded[size_t(i)];
    }
}

} // namespace

bool height_source_exists(int16_t source)
{
    if (source == SurfaceTexture::kCloneDifference)
        source = SurfaceTexture::kCloneLuminance;
    return strength_source_exists(strength_source(source));
}

bool have_other_heights(const SurfaceTexture& a, const SurfaceTexture& b)
{
    return a.source != b.source || a.inverted != b.inverted || a.soften != b.soften;
}

// --- Heights

HeightMap::HeightMap(const EffectSurface& surface, const Rect& area, const SurfaceTexture& texture)
{
    const auto [radius, passes] = passes_for(texture.soften);
    m_bounds = common_rect(with_margin(area, 1 + radius * passes), surface.Whole());
    m_width = rect_width(m_bounds);
    m_wraps = surface.IsPattern() && m_bounds == surface.Whole();
    m_heights = std::make_unique_for_overwrite<int32_t[]>(size_t(m_width) * size_t(rect_height(m_bounds)));
    if (texture.source == SurfaceTexture::kCloneDifference && height_source_exists(texture.source))
        TakeDifference(surface, texture.inverted);
    else
        Take(surface, texture);
    for (int pass = 0; pass < passes; ++pass)
        Soften(radius);
}

const int32_t* HeightMap::Row(int v) const
{
    return &m_heights[size_t(place_within(v - m_bounds.top, rect_height(m_bounds), m_wraps)) * size_t(m_width)];
}

int HeightMap::Column(int h) const
{
    return place_within(h - m_bounds.left, m_width, m_wraps);
}

// What is strong stands high; grains of paper are holes.
void HeightMap::Take(const EffectSurface& surface, const SurfaceTexture& texture)
{
    const int16_t source = height_source_exists(texture.source) ? texture.source : int16_t(SurfaceTexture::kPaper);
    const StrengthMap strengths(surface, strength_source(source), m_bounds);
    const int32_t scale = (source == SurfaceTexture::kPaper) == (texture.inverted != 0) ? unit : -unit;
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
        const std::span<const uint8_t> values = strengths.Row(v);
        int32_t* const row = RowAt(v - m_bounds.top);
        for (size_t i = 0; i < values.size(); ++i)
            row[i] = scale * values[i];
    }
}

void HeightMap::TakeDifference(const EffectSurface& surface, bool inverted)
{
    const Point origin = surface.Origin();
    std::vector<uint32_t> pixels(static_cast<size_t>(m_width)), others(pixels.size());
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v) {
        surface.Read(v, m_bounds.left, pixels);
        clone_get(to_short(v + origin.v), to_short(m_bounds.left + origin.h), to_short(m_width), others.data());
        int32_t* const row = RowAt(v - m_bounds.top);
        for (size_t i = 0; i < pixels.size(); ++i) {
            int difference = 0;
            for (int shift = 0; shift < 24; shift += 8)
                difference += std::abs(int(pixels[i] >> shift & 0xFF) - int(others[i] >> shift & 0xFF));
            row[i] = unit * (inverted ? 255 - difference / 3 : difference);
        }
    }
}

void HeightMap::Soften(int radius)
{
    const int height = rect_height(m_bounds);
    if (m_width == 0 || height == 0)
        return;
#pragma omp parallel
    {
        std::vector<int32_t> padded;
#pragma omp for schedule(dynamic, 16)
        for (int v = 0; v < height; ++v)
            soften_row(RowAt(v), m_width, radius, m_wraps, padded);
        // Columns side by side, as many as stay near at hand.
        constexpr int strip = 64;
        std::vector<int32_t> column(size_t(height) * strip);
#pragma omp for schedule(dynamic)
        for (int left = 0; left < m_width; left += strip) {
            const int count = std::min(strip, m_width - left);
            for (int v = 0; v < height; ++v)
                for (int i = 0; i < count; ++i)
                    column[size_t(i) * size_t(height) + size_t(v)] = RowAt(v)[left + i];
            for (int i = 0; i < count; ++i)
                soften_row(&column[size_t(i) * size_t(height)], height, radius, m_wraps, padded);
            for (int v = 0; v < height; ++v)
                for (int i = 0; i < count; ++i)
                    RowAt(v)[left + i] = column[size_t(i) * size_t(height) + size_t(v)];
        }
    }
}

// --- Slopes

namespace
{

// To the right and up.
struct Slopes {
    const HeightMap& heights;
    const int32_t *here, *above;

    Slopes(const HeightMap& heights, int v) : heights(heights), here(heights.Row(v)), above(heights.Row(v - 1)) {}

    std::array<float, 2> At(int h) const
    {
        const int column = heights.Column(h);
        return {float(here[heights.Column(h + 1)] - here[column]) / HeightMap::unit,
                float(above[column] - here[column]) / HeightMap::unit};
    }
};

double slope_sum(const EffectSurface& surface, const Rect& part, const SurfaceTexture& texture)
{
    const HeightMap heights(surface, part, texture);
    double sum = 0;
    for (int v = part.top; v < part.bottom; ++v) {
        const Slopes slopes(heights, v);
        for (int h = part.left; h < part.right; ++h) {
            const auto [right, up] = slopes.At(h);
            sum += double(std::sqrt(right * right + up * up));
        }
    }
    return sum;
}

struct Stretch {
    int first, last;
};

// A few short stretches, evenly spread, where the whole would be long.
std::vector<Stretch> some_of(int first, int last)
{
    constexpr int count = 5, length = 160;
    if (last - first <= count * length)
        return {{first, last}};
    std::vector<Stretch> stretches;
    for (int i = 0; i < count; ++i) {
        const int start = first + i * (last - first - length) / (count - 1);
        stretches.push_back({start, start + length});
    }
    return stretches;
}

} // namespace

float mean_slope(const EffectSurface& surface, const SurfaceTexture& texture)
{
    constexpr float flat = 1e-10f;
    const Rect& area = surface.Area();
    double sum = 0, count = 0;
    for (const Stretch& rows : some_of(area.top, area.bottom))
        for (const Stretch& columns : some_of(area.left, area.right)) {
            const Rect part = {int16_t(rows.first), int16_t(columns.first), int16_t(rows.last), int16_t(columns.last)};
            sum += slope_sum(surface, part, texture);
            count += double(rect_width(part)) * rect_height(part);
        }
    return sum > 0 ? std::max(float(sum / count), flat) : flat;
}

// --- Light

EffectWork shade_with(const SurfaceTexture& texture, CEmap& lights)
{
    return [&texture, &lights](EffectSurface& surface) {
        constexpr float usual = 0.25f, one = 4096, steepest = 1e10f;
        const float slope = texture.slope > 0 ? texture.slope : mean_slope(surface, texture);
        const float scale = std::min(usual / slope, steepest) * (float(texture.amount) / 100);
        const HeightMap heights(surface, surface.Area(), texture);
        photvecent material;
        material.picture = texture.picture;
        material.shine = texture.shine;
        material.refl = texture.reflection;
        return change_rows(surface, [&](const EffectRow& row) {
            const Slopes slopes(heights, row.v);
            for (size_t i = 0; i < row.pixels.size(); ++i) {
                const auto [right, up] = slopes.At(row.h + int(i));
                const float x = scale * right, y = scale * up, length = one / std::sqrt(x * x + y * y + 1);
                const int16_t normal[2] = {int16_t(x * length), int16_t(y * length)};
                const uint32_t pixel = row.pixels[i];
                const int16_t colour[3] = {int16_t((pixel >> 16 & 0xFF) * 16), int16_t((pixel >> 8 & 0xFF) * 16),
                                           int16_t((pixel & 0xFF) * 16)};
                row.pixels[i] = (pixel & 0xFF000000) | lights.xrender_shade(normal, &material, colour);
            }
        });
    };
}
