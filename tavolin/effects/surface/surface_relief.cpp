#include "tavolin/effects/surface/surface_relief.h"

#include "platform/renderer/impasto.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

constexpr float flat = 1e-10f;

ReliefHeights heights_of(const EffectSurface& surface, const Rect& area, const SurfaceTexture& texture)
{
    return {surface, area, texture.source, texture.inverted != 0, texture.soften};
}

double slope_sum(const EffectSurface& surface, const Rect& part, const SurfaceTexture& texture)
{
    const ReliefHeights heights = heights_of(surface, part, texture);
    double sum = 0;
    for (int v = part.top; v < part.bottom; ++v) {
        const std::span<const int32_t> here = heights.Row(v), above = heights.Row(v - 1);
        for (size_t i = 0; i + 1 < here.size(); ++i) {
            const auto right = float(here[i + 1] - here[i]), up = float(above[i] - here[i]);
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

bool have_other_heights(const SurfaceTexture& a, const SurfaceTexture& b)
{
    return a.source != b.source || a.inverted != b.inverted || a.soften != b.soften;
}

float mean_slope(const EffectSurface& surface, const SurfaceTexture& texture)
{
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

EffectWork shade_with(const SurfaceTexture& texture, CEmap& lights)
{
    return [&texture, &lights](EffectSurface& surface) {
        constexpr float usual = 0.25f, one = 4096;
        const float slope = texture.slope > 0 ? texture.slope : mean_slope(surface, texture);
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
    };
}
