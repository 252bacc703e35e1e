#include "tavolin/shapes/outline_filler.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr double tolerance = 0.25;
constexpr int deepest_piece = 12;
constexpr double farthest = 32000; // pixel that the converter can tell

} // namespace

OutlineFiller::OutlineFiller(FillRule rule, const DrawingTransform& transform, const Rect& area)
    : m_transform(transform),
      m_left(area.left),
      m_top(area.top),
      m_width(rect_width(area)),
      m_height(rect_height(area)),
      m_reach(std::min(16000.0, farthest - std::max(m_width, m_height)))
{
    m_converter.BeginScan(rule, rect_width(area), rect_height(area));
}

void OutlineFiller::Add(const CurveSegment& segment)
{
    if (segment.IsStraight())
        AddLine(segment.start, segment.end);
    else
        AddCurve({ToArea(segment.start), ToArea(segment.c1), ToArea(segment.c2), ToArea(segment.end)}, 0);
}

void OutlineFiller::AddLine(TNxPoint from, TNxPoint to)
{
    AddEdge(ToArea(from), ToArea(to));
}

void OutlineFiller::Fill(const CScanConverter::SpanProc& use)
{
    EndDetour();
    m_converter.RenderSpans(use);
}

PlanePoint OutlineFiller::ToArea(TNxPoint point) const
{
    const auto [x, y] = in_pixels(point);
    return {m_transform.a * x + m_transform.c * y + m_transform.tx - m_left,
            m_transform.b * x + m_transform.d * y + m_transform.ty - m_top};
}

// Above, below, left or right of the area, where only the ends count.
bool OutlineFiller::IsBeside(const Curve& curve) const
{
    const auto [left, right] = std::minmax({curve.start.x, curve.c1.x, curve.c2.x, curve.end.x});
    const auto [top, bottom] = std::minmax({curve.start.y, curve.c1.y, curve.c2.y, curve.end.y});
    return right <= 0 || left >= m_width || bottom <= 0 || top >= m_height;
}

void OutlineFiller::AddCurve(const Curve& curve, int depth)
{
    // The second differences bound how far the curve strays from its chord.
    const auto bend = [](PlanePoint a, PlanePoint b, PlanePoint c) { return (a - 2 * b + c).Length(); };
    const double strays = 0.75 * std::max(bend(curve.start, curve.c1, curve.c2), bend(curve.c1, curve.c2, curve.end));
    if (strays < tolerance || depth == deepest_piece || IsBeside(curve)) {
        AddEdge(curve.start, curve.end);
        return;
    }
    const PlanePoint inner = middle_of(curve.c1, curve.c2);
    const PlanePoint l1 = middle_of(curve.start, curve.c1), l2 = middle_of(l1, inner);
    const PlanePoint r2 = middle_of(curve.c2, curve.end), r1 = middle_of(inner, r2);
    const PlanePoint half = middle_of(l2, r1);
    AddCurve({curve.start, l1, l2, half}, depth + 1);
    AddCurve({half, r1, r2, curve.end}, depth + 1);
}

int OutlineFiller::SideOf(PlanePoint place) const
{
    constexpr double rounding = 1;
    return place.x < -rounding ? -1 : place.x > m_width + rounding;
}

void OutlineFiller::AddEdge(PlanePoint from, PlanePoint to)
{
    const int side = SideOf(from) == SideOf(to) ? SideOf(from) : 0;
    if (side != 0 && side == m_detour.side && m_detour.end == from) {
        m_detour.end = to;
        return;
    }
    EndDetour();
    if (side != 0)
        m_detour = {side, from, to};
    else
        AddClipped(from, to);
}

void OutlineFiller::EndDetour()
{
    if (std::exchange(m_detour.side, 0) != 0)
        AddClipped(m_detour.start, m_detour.end);
}

// The converter's numbers reach only so far. What lies beyond moves to that border, where it covers the same pixels.
void OutlineFiller::AddClipped(PlanePoint from, PlanePoint to)
{
    if (std::max(from.y, to.y) <= 0 || std::min(from.y, to.y) >= m_height)
        return;
    const auto at_height = [&](double y) {
        return PlanePoint{from.x + (to.x - from.x) * ((y - from.y) / (to.y - from.y)), y};
    };
    const auto within_reach = [&](PlanePoint end) {
        return end.y < -m_reach             ? at_height(-m_reach)
               : end.y > m_height + m_reach ? at_height(m_height + m_reach)
                                            : end;
    };
    AddUpright(within_reach(from), within_reach(to));
}

void OutlineFiller::AddUpright(PlanePoint from, PlanePoint to)
{
    const double borders[] = {-m_reach, m_width + m_reach};
    for (const double border : borders) {
        if ((from.x < border) == (to.x < border) || from.x == border || to.x == border)
            continue;
        const PlanePoint crossing = {border, from.y + (to.y - from.y) * ((border - from.x) / (to.x - from.x))};
        AddUpright(from, crossing);
        AddUpright(crossing, to);
        return;
    }
    // Halves always go down or right, also left of the area: an outline looks the same wherever the area begins.
    const auto fixed = [](double place) { return Fixed(std::floor(place * fixed_one + 0.5)); };
    const auto fixed_x = [&](double x) { return fixed(std::clamp(x, -m_reach, m_width + m_reach)); };
    m_converter.AddFixedEdge(fixed_x(from.x), fixed(from.y), fixed_x(to.x), fixed(to.y));
}
