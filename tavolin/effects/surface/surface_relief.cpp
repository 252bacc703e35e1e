#include "tavolin/effects/surface/surface_relief.h"

#include "platform/renderer/impasto.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/surroundings.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace
{

constexpr float flat = 1e-10f;

ReliefHeights heights_of(const EffectSurface& surface, const Rect& area, const SurfaceTexture& texture)
{
    return {surface, area, texture.source, texture.inverted != 0, texture.soften};
}

double slope_sum(std::span<const int32_t> here, std::span<const int32_t> above)
{
    double sum = 0;
    for (size_t i = 0; i + 1 < here.size(); ++i) {
        const auto right = float(here[i + 1] - here[i]), up = float(above[i] - here[i]);
        sum += double(std::sqrt(right * right + up * up));
    }
    return sum;
}

float mean_slope_in_area(const EffectSurface& surface, const SurfaceTexture& texture)
{
    constexpr int strip_rows = 512; // heights take as much memory as pixels
    const Rect& area = surface.Area();
    std::vector<double> sums(size_t(rect_height(area)));
    for (int top = area.top; top < area.bottom; top += strip_rows) {
        const Rect strip = {int16_t(top), area.left, int16_t(std::min<int>(top + strip_rows, area.bottom)), area.right};
        const ReliefHeights heights = heights_of(surface, strip, texture);
#pragma omp parallel for schedule(static)
        for (int v = strip.top; v < strip.bottom; ++v)
            sums[size_t(v - area.top)] = slope_sum(heights.Row(v), heights.Row(v - 1));
    }
    const double sum = std::accumulate(sums.begin(), sums.end(), 0.0);
    return std::max(float(sum / (double(rect_width(area)) * rect_height(area))), flat);
}

bool shade(EffectSurface& surface, const SurfaceTexture& texture, float slope, CEmap& lights)
{
    constexpr float usual = 0.25f, one = 4096;
    const float scale = usual / std::max(slope, flat) * (float(texture.amount) / 100);
    const ReliefHeights heights = heights_of(surface, surface.Area(), texture);
    lights.picture = texture.picture;
    lights.shine = texture.shine;
    lights.reflection = texture.reflection;
    return change_rows(surface, [&](const EffectRow& row) {
        const std::span<const int32_t> here = heights.Row(row.v), above = heights.Row(row.v - 1);
        std::vector<int16_t> normals(2 * row.pixels.size());
        for (size_t i = 0; i < row.pixels.size(); ++i) {
            const float x = scale * float(here[i + 1] - here[i]), y = scale * float(above[i] - here[i]);
            const float length = one / std::sqrt(x * x + y * y + 1);
            normals[2 * i] = int16_t(x * length);
            normals[2 * i + 1] = int16_t(y * length);
        }
        const std::vector<uint32_t> colours(row.pixels.begin(), row.pixels.end());
        lights.render_shaded(colours.data(), normals.data(), row.pixels.data(), int32_t(colours.size()));
    });
}

} // namespace

bool have_other_heights(const SurfaceTexture& a, const SurfaceTexture& b)
{
    return a.source != b.source || a.inverted != b.inverted || a.soften != b.soften;
}

float mean_slope(EffectSurface& surface, const SurfaceTexture& texture)
{
    const SeenSurface seen(surface);
    return is_empty_rect(seen.Area()) ? mean_slope_in_area(surface, texture) : mean_slope_in_area(seen, texture);
}

EffectWork shade_with(const SurfaceTexture& texture, CEmap& lights)
{
    return [&texture, &lights](EffectSurface& surface) {
        const float slope = texture.slope > 0 ? texture.slope : mean_slope(surface, texture);
        return with_surroundings([&](EffectSurface& seen) { return shade(seen, texture, slope, lights); })(surface);
    };
}
