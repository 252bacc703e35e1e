#include "bristlon/dynamic/segment_step.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/mixing.h"

#include <span>

namespace bristlon
{

namespace
{

// The mean of cells, weighed by how much of them a line covers, and where clear pixels are met by how much paint there
// is: then the mean has a transparency, too.
class SampleSum
{
public:
    explicit SampleSum(bool weighs_paint) : m_weighs_paint(weighs_paint) {}

    void Add(const CBrush& brush, const PaintedTile& tile, int h, int v, uint32_t weight)
    {
        switch (tile.kind()) {
        case PaintedTile::Kind::Pixels: {
            const uint32_t cell = tile.Cell(h, v);
            const uint32_t color = m_weighs_paint ? cell : seen_on_target(brush, cell, h, v);
            const uint64_t paint = uint64_t(weight) * (m_weighs_paint ? 255 - (cell >> 24) : 1);
            m_red += uint32_t(red_of(color)) * paint;
            m_green += uint32_t(green_of(color)) * paint;
            m_blue += uint32_t(blue_of(color)) * paint;
            m_paint += paint;
            break;
        }
        case PaintedTile::Kind::TopBytes:
            m_blue += uint64_t(tile.Cell(h, v) >> 24) * weight;
            break;
        case PaintedTile::Kind::Bytes:
            m_blue += tile.ByteAt(h, v) * weight;
            break;
        case PaintedTile::Kind::Depth:
            m_blue += uint64_t(tile.Cell(h, v)) * weight;
            break;
        case PaintedTile::Kind::WaterColor:
        case PaintedTile::Kind::LiquidInk:
            return; // densities are no colours
        }
        m_weight += weight;
    }

    std::optional<uint32_t> Mean() const
    {
        constexpr uint32_t clear = 0xFF000000;
        if (m_weight == 0)
            return std::nullopt;
        if (m_weighs_paint && m_paint == 0)
            return clear;
        const uint64_t all = m_weighs_paint ? m_paint : m_weight;
        const auto mean = [all](uint64_t sum) { return uint32_t((sum + all / 2) / all); };
        const uint32_t transparency = m_weighs_paint ? 255 - uint32_t(m_paint / m_weight) : 0;
        return transparency << 24 | mean(m_red) << 16 | mean(m_green) << 8 | mean(m_blue);
    }

private:
    const bool m_weighs_paint;
    uint64_t m_red = 0, m_green = 0, m_blue = 0; // a single value counts as blue
    uint64_t m_weight = 0, m_paint = 0;
};

int32_t opacity_of(float opacity)
{
    return to_fixed(opacity);
}

} // namespace

void SegmentStep::Add(const SegmentLine& line)
{
    for (const WrappedCopies::Step& copy : m_plan.copies()) {
        const SegmentScan& scan = m_scans.emplace_back(line.Moved(copy.h, copy.v));
        m_plan.Add(scan.Bounds(), uint32_t(m_scans.size() - 1));
    }
}

bool SegmentStep::IsForTeam() const
{
    return m_plan.IsForTeam() && !brush_state().pick_up_on_layer;
}

std::optional<uint32_t> SegmentStep::Sample(size_t line) const
{
    SampleSum sum(m_weighs_paint);
    const Rect seen = CanvasReach(*m_brush.target, m_brush.source, painted_origin()).area();
    const TNxRect reach(seen.left, seen.top, seen.right, seen.bottom);
    const size_t copies = m_plan.copies().size();
    for (const SegmentScan& scan : std::span(m_scans).subspan(line * copies, copies))
        m_plan.tiles().ForTilesUnder(scan.Bounds(), [&](size_t index) {
            const PaintedTile& tile = m_plan.tiles().tiles()[index];
            const auto everywhere = [](int32_t) { return SegmentShade{0, 65536}; };
            TNxRect window = tile.area();
            window.Intersect(reach, true);
            scan.Walk(window, everywhere, [&](int h, int v, int coverage, const SegmentShade&) {
                sum.Add(m_brush, tile, h, v, uint32_t(tile.WeighedWhereSeen(h, v, coverage * 257)));
            });
        });
    return sum.Mean();
}

ColorShade::ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity)
    : m_from(from), m_to(to), m_from_opacity(opacity_of(from_opacity)), m_to_opacity(opacity_of(to_opacity))
{
}

SegmentShade ColorShade::operator()(int32_t t) const
{
    const auto mix = [t](int32_t from, int32_t to) { return moved_toward(from, to, t); };
    const uint32_t color = m_from == m_to ? m_to
                           : m_is_opaque  ? change_colors(m_from, m_to, mix)
                                          : mix_paints(m_from, m_to, float(t) / 65536);
    return {color, moved_toward(m_from_opacity, m_to_opacity, t)};
}

DepthShade::DepthShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity)
    : m_from(from), m_to(to), m_from_opacity(opacity_of(from_opacity)), m_to_opacity(opacity_of(to_opacity))
{
}

SegmentShade DepthShade::operator()(int32_t t) const
{
    return {uint32_t(moved_toward(int32_t(m_from), int32_t(m_to), t)), moved_toward(m_from_opacity, m_to_opacity, t)};
}

} // namespace bristlon
