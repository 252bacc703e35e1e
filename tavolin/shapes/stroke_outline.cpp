#include "tavolin/shapes/stroke_outline.h"

#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/frisket.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double pi = std::numbers::pi;

TNxPoint point_of(PlanePoint v)
{
    return {int32_t(std::lround(v.x)), int32_t(std::lround(v.y))};
}

struct Segment {
    PlanePoint direction; // of length 1
    double length = 0;
    double angle = 0;

    PlanePoint ToLeft(double distance) const { return {direction.y * distance, -direction.x * distance}; }
};

class LineOutliner
{
public:
    LineOutliner(const LineStyle& style, ArcPrecision precision) : m_style(style), m_radius(style.width / 2)
    {
        const double pixels = m_radius / 65536, tolerance = precision == ArcPrecision::HitTest ? 2 : 0.5;
        const int steps = pixels > 0 ? int(2 * pi / std::sqrt(tolerance / pixels)) : 0;
        m_step = 2 * pi / std::clamp(steps, 8, 100);
    }

    void Follow(std::span<const TNxPoint> line, bool closed)
    {
        std::vector<PlanePoint> corners;
        for (const TNxPoint& point : line)
            if (corners.empty() || point_of(corners.back()) != point)
                corners.push_back(plane_point(point));
        if (corners.size() < 2)
            return;
        std::vector<Segment> segments;
        for (size_t i = 1; i < corners.size(); ++i)
            segments.push_back(SegmentBetween(corners[i - 1], corners[i]));
        if (!closed)
            Begin(corners.front(), segments.front());
        for (size_t i = 1; i < segments.size(); ++i)
            Join(corners[i], segments[i - 1], segments[i]);
        if (!closed)
            return End(corners.back(), segments.back());
        Join(corners.front(), segments.back(), segments.front());
        m_left.push_back(m_left.front());
        m_right.push_back(m_right.front());
    }

    OutlinePolygon& Left() { return m_left; }
    OutlinePolygon& Right() { return m_right; }

private:
    static Segment SegmentBetween(PlanePoint from, PlanePoint to)
    {
        const PlanePoint way = to - from;
        const double length = std::hypot(way.x, way.y);
        return {way * (1 / length), length, std::atan2(way.y, way.x)};
    }

    // Caps belong to one side; both sides meet at one point.
    void Begin(PlanePoint at, const Segment& segment)
    {
        if (m_style.cap == LineCap::Square)
            at = at - segment.direction * m_radius;
        const PlanePoint out = segment.ToLeft(m_radius);
        Add(m_left, at + out);
        Add(m_right, at + out);
        if (m_style.cap == LineCap::Round)
            AddArc(m_right, at, segment.angle - pi / 2, -pi);
        Add(m_right, at - out);
    }

    void End(PlanePoint at, const Segment& segment)
    {
        if (m_style.cap == LineCap::Square)
            at = at + segment.direction * m_radius;
        const PlanePoint out = segment.ToLeft(m_radius);
        Add(m_left, at + out);
        if (m_style.cap == LineCap::Round)
            AddArc(m_left, at, segment.angle - pi / 2, pi);
        Add(m_left, at - out);
        Add(m_right, at - out);
    }

    void Join(PlanePoint at, const Segment& before, const Segment& after)
    {
        const double turn = cross(before.direction, after.direction), along = dot(before.direction, after.direction);
        if (along > 0 && std::abs(turn) < 1e-9) { // straight on
            Add(m_right, at - after.ToLeft(m_radius));
            Add(m_left, at + after.ToLeft(m_radius));
            return;
        }
        const bool turns_left = turn < 0;
        const double side = turns_left ? -1 : 1; // of the outer one: 1 left
        OutlinePolygon& outer = turns_left ? m_right : m_left;
        OutlinePolygon& inner = turns_left ? m_left : m_right;
        const PlanePoint first = before.ToLeft(m_radius) * side, last = after.ToLeft(m_radius) * side;

        // Where a line turns back on itself, its sides never meet.
        const double share = 1 + along;
        const bool meets = share > 1e-12;
        const double half_turn = meets ? std::abs(turn) / share : 0; // its tangent
        const PlanePoint tip = meets ? (first + last) * (1 / share) : PlanePoint{};

        // The inner corner lies so far back that short segments do not reach it.
        if (meets && m_radius * half_turn <= std::min(before.length, after.length)) {
            Add(inner, at - tip);
        } else {
            Add(inner, at - first);
            Add(inner, at);
            Add(inner, at - last);
        }
        const double ratio = std::sqrt(1 + half_turn * half_turn);
        if (meets && m_style.join == LineJoin::Miter && std::lround(ratio * 65536) <= m_style.miter_limit)
            return Add(outer, at + tip);
        Add(outer, at + first);
        if (m_style.join == LineJoin::Round)
            AddArc(outer, at, std::atan2(first.y, first.x), std::atan2(std::abs(turn), along) * side);
        Add(outer, at + last);
    }

    // The points between both ends of an arc.
    void AddArc(OutlinePolygon& side, PlanePoint centre, double from, double turn) const
    {
        const int steps = std::max(1, int(std::abs(turn) / m_step + 0.5));
        for (int i = 1; i < steps; ++i) {
            const double angle = from + turn * i / steps;
            Add(side, centre + PlanePoint{std::cos(angle), std::sin(angle)} * m_radius);
        }
    }

    static void Add(OutlinePolygon& side, PlanePoint point) { side.push_back(point_of(point)); }

    const LineStyle m_style;
    const double m_radius;
    double m_step; // of arcs
    OutlinePolygon m_left, m_right;
};

// An open line gives `left` alone.
struct Sides {
    OutlinePolygon left, right;
};

Sides sides_of(std::span<const TNxPoint> line, bool closed, LineStyle style, ArcPrecision precision)
{
    if (closed && line.size() == 3) { // there and back: it has no inner side
        line = line.first(2);
        closed = false;
        style.cap = style.join == LineJoin::Round ? LineCap::Round : LineCap::Butt;
    }
    LineOutliner outliner(style, precision);
    outliner.Follow(line, closed);
    Sides sides = {std::move(outliner.Left()), std::move(outliner.Right())};
    if (!closed && !sides.left.empty()) {
        sides.left.insert(sides.left.end(), sides.right.rbegin() + 1, sides.right.rend());
        sides.right.clear();
    }
    return sides;
}

frisket* path_of(OutlinePolygon polygon)
{
    auto* path = new frisket;
    path->flags = frisket_flag::winding | frisket_flag::active;
    path->opacity = 0xFFFF;
    path->points = std::move(polygon);
    frisket_compute_bounds(*path);
    return path;
}

} // namespace

std::vector<OutlinePolygon> stroke_outline(std::span<const TNxPoint> line, bool closed, const LineStyle& style,
                                           ArcPrecision precision)
{
    Sides sides = sides_of(line, closed, style, precision);
    std::vector<OutlinePolygon> polygons;
    if (!sides.left.empty())
        polygons.push_back(std::move(sides.left));
    if (!sides.right.empty()) {
        std::ranges::reverse(sides.right);
        polygons.push_back(std::move(sides.right));
    }
    return polygons;
}

frisket* stroke_outline_frisket(std::span<const TNxPoint> line, bool closed, const LineStyle& style)
{
    Sides sides = sides_of(line, closed, style, ArcPrecision::Drawing);
    if (sides.left.empty())
        return nullptr;
    frisket* outer = path_of(std::move(sides.left));
    if (!sides.right.empty()) {
        frisket* inner = path_of(std::move(sides.right));
        if (!point_in_frisket(inner->points.front(), *outer))
            std::swap(inner, outer);
        list_append(&outer->children, inner);
    }
    frisket_set_winding(*outer, false);
    frisket_compute_bounds(*outer);
    outer->flags |= frisket_flag::picked;
    return outer;
}
