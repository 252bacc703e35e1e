#include "tavolin/shapes/moved_sides.h"

#include "nxcore/geometry/plane_point.h"

#include <algorithm>
#include <cmath>

// Each side leaves a strip behind when it moves. If none runs backwards then, and neither the old polygon nor the new
// one touches itself, no two strips can overlap: they are all that lies between both.

namespace
{

constexpr size_t most_corners = 8000;

using Polygon = std::vector<PlanePoint>; // clockwise on the screen; the first point is not repeated

double signed_area(const Polygon& polygon)
{
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i)
        area += cross(polygon[i] - polygon[0], polygon[(i + 1) % polygon.size()] - polygon[0]);
    return area;
}

Polygon clockwise_polygon(const std::vector<TNxPoint>& points)
{
    constexpr double least_side = 1.0 / 256;
    Polygon polygon;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const PlanePoint point = in_pixels(points[i]);
        if (polygon.empty() || (point - polygon.back()).Length() > least_side)
            polygon.push_back(point);
    }
    while (polygon.size() > 1 && (polygon.back() - polygon.front()).Length() <= least_side)
        polygon.pop_back();
    if (signed_area(polygon) < 0)
        std::ranges::reverse(polygon);
    return polygon;
}

struct Side {
    PlanePoint start, end;

    double Left() const { return std::min(start.x, end.x); }
    double Right() const { return std::max(start.x, end.x); }
    double Top() const { return std::min(start.y, end.y); }
    double Bottom() const { return std::max(start.y, end.y); }
};

bool meet(const Side& a, const Side& b)
{
    constexpr double nearly = 1e-6;
    if (a.Top() > b.Bottom() + nearly || b.Top() > a.Bottom() + nearly)
        return false;
    const auto are_beside = [](const Side& line, PlanePoint first, PlanePoint second) {
        const PlanePoint along = (line.end - line.start).Unit();
        const double one = cross(along, first - line.start), other = cross(along, second - line.start);
        return (one > nearly && other > nearly) || (one < -nearly && other < -nearly);
    };
    return !are_beside(a, b.start, b.end) && !are_beside(b, a.start, a.end);
}

bool touches_itself(const Polygon& polygon)
{
    const size_t count = polygon.size();
    std::vector<std::pair<Side, size_t>> sides;
    for (size_t i = 0; i < count; ++i)
        sides.push_back({{polygon[i], polygon[(i + 1) % count]}, i});
    std::ranges::sort(sides, {}, [](const auto& side) { return side.first.Left(); });
    const auto are_neighbours = [count](size_t a, size_t b) { return (a + 1) % count == b || (b + 1) % count == a; };
    for (size_t i = 0; i < count; ++i)
        for (size_t k = i + 1; k < count && sides[k].first.Left() <= sides[i].first.Right(); ++k)
            if (!are_neighbours(sides[i].second, sides[k].second) && meet(sides[i].first, sides[k].first))
                return true;
    return false;
}

// A hand seldom ends a line just where it began. The small step that closes it must not grow into a notch that can be
// seen. Directions have length 1.
bool grows_into_notch(PlanePoint before, PlanePoint step, PlanePoint behind, double length, double grown)
{
    constexpr double small = 3, visible = 0.75;
    const double turn = cross(before, step), turn_back = cross(behind, step);
    return length < small && turn * turn_back > 0 && grown * std::max(std::abs(turn), std::abs(turn_back)) > visible;
}

} // namespace

std::optional<std::vector<TNxPoint>> polygon_with_moved_sides(const std::vector<TNxPoint>& points, double distance)
{
    constexpr double sharpest = -0.5; // 60 degrees: the way turns by 120
    const Polygon polygon = clockwise_polygon(points);
    const size_t count = polygon.size();
    if (count < 3 || count > most_corners)
        return {};
    const auto direction = [&](size_t i) { return (polygon[(i + 1) % count] - polygon[i]).Unit(); };
    Polygon moved;
    std::vector<size_t> starts; // of the sides, among the new corners
    for (size_t i = 0; i < count; ++i) {
        const PlanePoint in = direction((i + count - 1) % count), out = direction(i);
        const PlanePoint beside_in = PlanePoint{in.y, -in.x} * distance,
                         beside_out = PlanePoint{out.y, -out.x} * distance;
        const double turn = cross(in, out), onwards = dot(in, out);
        if (onwards < sharpest)
            return {};
        if (turn * distance > 0 && onwards < 0) {
            moved.push_back(polygon[i] + beside_in + in * std::abs(distance));
            moved.push_back(polygon[i] + beside_out - out * std::abs(distance));
        } else {
            moved.push_back(polygon[i] + (beside_in + beside_out) * (1 / (1 + onwards)));
        }
        starts.push_back(moved.size() - 1);
    }
    for (size_t i = 0; i < count; ++i) {
        const PlanePoint end = moved[(starts[i] + 1) % moved.size()];
        const double length = (polygon[(i + 1) % count] - polygon[i]).Length(),
                     new_length = dot(end - moved[starts[i]], direction(i));
        if (new_length <= 0 || grows_into_notch(direction((i + count - 1) % count), direction(i),
                                                direction((i + 1) % count), length, new_length - length))
            return {};
    }
    if (signed_area(moved) <= 0 || touches_itself(moved) || touches_itself(polygon))
        return {};
    std::vector<TNxPoint> made;
    for (const PlanePoint place : moved)
        made.push_back(fixed_point(place));
    made.push_back(made.front());
    return made;
}
