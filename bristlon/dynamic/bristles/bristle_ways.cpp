#include "bristlon/dynamic/bristles/bristle_ways.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/well.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace bristlon
{

namespace
{

// Sorts bristles into rows across the way of the brush, the foremost first.
std::vector<uint32_t> front_to_back(std::span<const BrushBristle> bristles, const BrushTrackingState& pen)
{
    constexpr size_t row_count = 1024;
    std::vector<float> ahead;
    ahead.reserve(bristles.size());
    for (const BrushBristle& bristle : bristles)
        ahead.push_back(bristle.x * float(pen.step_x) + bristle.y * float(pen.step_y));
    const auto [last, foremost] = std::ranges::minmax(ahead);
    const float rows_each = foremost > last ? float(row_count - 1) / (foremost - last) : 0;
    const auto row_of = [&](size_t i) {
        const float row = (foremost - ahead[i]) * rows_each;
        return row > 0 && row < float(row_count) ? size_t(row) : 0;
    };

    std::array<uint32_t, row_count + 1> begin_of_row{};
    for (size_t i = 0; i < bristles.size(); ++i)
        ++begin_of_row[row_of(i) + 1];
    std::partial_sum(begin_of_row.begin(), begin_of_row.end(), begin_of_row.begin());
    std::vector<uint32_t> order(bristles.size());
    for (size_t i = 0; i < bristles.size(); ++i)
        order[begin_of_row[row_of(i)]++] = uint32_t(i);
    return order;
}

} // namespace

BristleWays::BristleWays(const CBrush& brush, std::span<BrushBristle> bristles, const BrushTrackingState& pen)
    : m_brush(brush),
      m_bristles(bristles),
      m_order(front_to_back(bristles, pen)),
      m_colors(brush, wet_color_op(brush), stroke.paints_color ? bristles.size() : 0),
      m_depths(brush, TileOp::Depth, stroke.paints_depth ? bristles.size() : 0)
{
    for (const uint32_t i : m_order) {
        const BrushBristle& bristle = m_bristles[i];
        const SegmentLine way = {bristle.prev_x, bristle.prev_y, bristle.x, bristle.y};
        if (stroke.paints_color)
            m_colors.Add(way);
        if (stroke.paints_depth)
            m_depths.Add(way);
    }
}

void BristleWays::FeelDepths(std::span<Paint> paints) const
{
    const bool smooths = stroke.paints_depth && brush_state().smoothing > 0;
    const int count = int(m_bristles.size());
#pragma omp parallel for schedule(static) if (smooths && m_depths.IsForTeam())
    for (int line = 0; line < count; ++line) {
        const size_t i = m_order[size_t(line)];
        paints[i].to_depth = smooths ? m_depths.Sample(size_t(line)).value_or(0x8000) : m_bristles[i].depth;
    }
}

std::vector<uint32_t> BristleWays::SeeColors() const
{
    constexpr uint32_t no_color = 0xFFFFFFFF;
    std::vector<uint32_t> seen(m_bristles.size(), no_color);
    const int count = int(m_bristles.size());
#pragma omp parallel for schedule(static) if (m_colors.IsForTeam())
    for (int line = 0; line < count; ++line)
        seen[m_order[size_t(line)]] = m_colors.Sample(size_t(line)).value_or(no_color);
    for (size_t i = 0; i < seen.size(); ++i) // a bristle that rests has no way
        if (const BrushBristle& bristle = m_bristles[i]; seen[i] == no_color)
            seen[i] = target_color_at(m_brush, to_fixed(bristle.x), to_fixed(bristle.y), bristle.color);
    return seen;
}

void BristleWays::Lay(std::span<const Paint> paints, bool sample_only) const
{
    const uint32_t color_bytes = smears_layer() ? 0xFFFFFFFF : 0xFFFFFF;
    if (stroke.paints_color && !sample_only)
        m_colors.Paint([&](size_t line) {
            const size_t i = m_order[line];
            return ColorShade(paints[i].from_color & color_bytes, paints[i].from_opacity,
                              m_bristles[i].color & color_bytes, paints[i].to_opacity);
        });
    if (stroke.paints_depth)
        m_depths.Paint([&](size_t line) {
            const size_t i = m_order[line];
            return DepthShade(m_bristles[i].depth, paints[i].from_opacity, paints[i].to_depth, paints[i].to_opacity);
        });
}

void BristleWays::Report(TNxRect& dirty) const
{
    dirty.Union(m_colors.painted());
    dirty.Union(m_depths.painted());
}

} // namespace bristlon
