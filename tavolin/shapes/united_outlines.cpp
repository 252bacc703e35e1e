#include "tavolin/shapes/united_outlines.h"

#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/shape_hits.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr Fixed whole = 0x10000;
constexpr Fixed fine = 0x400;

struct OutlinePlace {
    int segment = 0;
    double t = 0;
};

struct Crossing {
    OutlinePlace on_one, on_other;
};

bool share_area(const TNxRect& a, const TNxRect& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

TNxRect control_bounds(const CurveSegment& segment)
{
    TNxRect bounds;
    bounds.SetInvalid();
    for (const TNxPoint point : {segment.start, segment.c1, segment.c2, segment.end})
        bounds.UnionPt(point);
    return bounds;
}

PlanePoint place_on(const CurveSegment& curve, double t)
{
    const double s = 1 - t;
    if (curve.IsStraight())
        return plane_point(curve.start) * s + plane_point(curve.end) * t;
    return plane_point(curve.start) * (s * s * s) + plane_point(curve.c1) * (3 * s * s * t) +
           plane_point(curve.c2) * (3 * s * t * t) + plane_point(curve.end) * (t * t * t);
}

PlanePoint direction_on(const CurveSegment& curve, double t)
{
    const double s = 1 - t;
    if (curve.IsStraight())
        return plane_point(curve.end) - plane_point(curve.start);
    return (plane_point(curve.c1) - plane_point(curve.start)) * (3 * s * s) +
           (plane_point(curve.c2) - plane_point(curve.c1)) * (6 * s * t) +
           (plane_point(curve.end) - plane_point(curve.c2)) * (3 * t * t);
}

struct CurvePair {
    const CurveSegment &one, &other;
    double t = 0, u = 0; // where they meet

    // From the chords to the curves themselves.
    bool Refine()
    {
        constexpr int most_steps = 8;
        constexpr double near_enough = 8; // of 65536 a pixel
        for (int step = 0; step < most_steps; ++step) {
            const PlanePoint apart = place_on(other, u) - place_on(one, t);
            if (apart.Length() < near_enough)
                return true;
            const PlanePoint along = direction_on(one, t), along_other = direction_on(other, u);
            const double area = cross(along, along_other);
            if (area == 0)
                return false;
            t = std::clamp(t + cross(apart, along_other) / area, 0.0, 1.0);
            u = std::clamp(u + cross(apart, along) / area, 0.0, 1.0);
        }
        return false;
    }
};

std::optional<CurvePair> crossing_of(const CurveSegment& one, const CurveSegment& other)
{
    const std::vector<CurveVertex> line = flatten_segment(one, fine), other_line = flatten_segment(other, fine);
    for (size_t i = 1; i < line.size(); ++i)
        for (size_t k = 1; k < other_line.size(); ++k) {
            const PlanePoint from = plane_point(line[i - 1].point), other_from = plane_point(other_line[k - 1].point);
            const PlanePoint step = plane_point(line[i].point) - from;
            const PlanePoint other_step = plane_point(other_line[k].point) - other_from;
            const double area = cross(step, other_step);
            if (area == 0)
                continue;
            const double part = cross(other_from - from, other_step) / area;
            const double other_part = cross(other_from - from, step) / area;
            if (part < 0 || part > 1 || other_part < 0 || other_part > 1)
                continue;
            const auto t_at = [](const CurveVertex& a, const CurveVertex& b, double within) {
                return (a.t + within * (b.t - a.t)) / whole;
            };
            CurvePair found = {one, other, t_at(line[i - 1], line[i], part),
                               t_at(other_line[k - 1], other_line[k], other_part)};
            if (found.Refine())
                return found;
        }
    return {};
}

// Of the outlines alone, without what is in them.
std::optional<Crossing> find_crossing(const shape& one, const shape& other)
{
    for (int i = 0; i < segment_count(one); ++i) {
        const CurveSegment segment = outline_segment(one, i);
        const TNxRect area = control_bounds(segment);
        if (!share_area(area, other.extent))
            continue;
        for (int k = 0; k < segment_count(other); ++k) {
            const CurveSegment other_segment = outline_segment(other, k);
            if (!share_area(area, control_bounds(other_segment)))
                continue;
            if (const std::optional<CurvePair> found = crossing_of(segment, other_segment))
                return Crossing{{i, found->t}, {k, found->u}};
        }
    }
    return {};
}

bool any_outlines_cross(const shape& one, const shape& other)
{
    bool found = false;
    for_each_outline(one, [&](const shape& outline) {
        for_each_outline(other, [&](const shape& other_outline) {
            found = found || find_crossing(outline, other_outline).has_value();
        });
    });
    return found;
}

bool overlap(const shape& one, const shape& other)
{
    return point_in_shape_fill(one.points.front().anchor, other) ||
           point_in_shape_fill(other.points.front().anchor, one) || any_outlines_cross(one, other);
}

// Lets the outline begin at a place that it goes through.
void begin_at(shape& outline, const OutlinePlace& place)
{
    const Fixed t = Fixed(std::lround(place.t * whole));
    int first = place.segment + (t > 0);
    if (t > 0 && t < whole)
        split_segment(outline, place.segment, t);
    first %= int(outline.points.size());
    std::ranges::rotate(outline.points, outline.points.begin() + first);
    outline.points.front().flags |= point_flag::corner;
}

// Goes straight from the end of one outline to the other, and back the same way.
void add_bridge(shape& outline, shape& other)
{
    const TNxPoint here = outline.points.front().anchor, there = other.points.front().anchor;
    outline.points.push_back({point_flag::corner, here, here, there});
    other.points.push_back({point_flag::corner, there, there, here});
}

} // namespace

bool unite_overlapping_shapes(shape& object, shape& other)
{
    constexpr size_t added_points = 2;
    if (object.points.empty() || other.points.empty() || !share_area(object.extent, other.extent) ||
        object.points.size() + other.points.size() + added_points > shape::most_points)
        return false;
    if (const std::optional<Crossing> crossing = find_crossing(object, other)) {
        begin_at(object, crossing->on_one);
        begin_at(other, crossing->on_other);
        other.points.front().anchor = object.points.front().anchor;
    } else if (overlap(object, other))
        add_bridge(object, other);
    else
        return false;
    object.points.insert(object.points.end(), other.points.begin(), other.points.end());
    while (!list_is_empty(&other.children)) {
        ListLink* const hole = other.children.next;
        list_remove(hole);
        list_append(&object.children, hole);
    }
    object.extent.Union(other.extent);
    return true;
}
