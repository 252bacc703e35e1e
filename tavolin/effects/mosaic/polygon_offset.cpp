#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/mosaic/tile_polygon.h"

#include <algorithm>
#include <cmath>

// Sides moved outwards or inwards. Polygons run clockwise on the screen here, so that the outside lies to the left of
// each side.

namespace
{

using Corners = std::vector<PlanePoint>;

constexpr double one = 65536;
constexpr size_t fewest_corners = 3;

PlanePoint outside_of(PlanePoint direction)
{
    return {direction.y, -direction.x};
}

// Without corners that lie within 1/256 of a pixel of the next.
Corners distinct_corners(const TilePolygon& polygon)
{
    constexpr double near = one / 256;
    const TilePolygon clockwise = polygon.Clockwise();
    const TilePoints& points = clockwise.Points();
    Corners corners;
    for (size_t i = 0; i < points.size(); ++i) {
        const PlanePoint here = plane_point(points[i]);
        const PlanePoint way = plane_point(points[(i + 1) % points.size()]) - here;
        if (std::abs(way.x) > near || std::abs(way.y) > near)
            corners.push_back(here);
    }
    return corners;
}

std::optional<TilePolygon> polygon_of(const Corners& corners)
{
    if (corners.size() < fewest_corners)
        return {};
    constexpr double limit = 0x7FFFFFFF;
    TilePoints points;
    for (const PlanePoint corner : corners)
        points.push_back({int32_t(std::lround(std::clamp(corner.x, -limit, limit))),
                          int32_t(std::lround(std::clamp(corner.y, -limit, limit)))});
    return TilePolygon(std::move(points));
}

// --- Loops that offsets leave

struct Box {
    double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;

    explicit Box(const Corners& corners)
    {
        for (const PlanePoint corner : corners) {
            left = std::min(left, corner.x);
            right = std::max(right, corner.x);
            top = std::min(top, corner.y);
            bottom = std::max(bottom, corner.y);
        }
    }
    bool Holds(const Box& other) const
    {
        return other.left >= left && other.right <= right && other.top >= top && other.bottom <= bottom;
    }
};

double length_of(const Corners& corners)
{
    double length = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        length += (corners[(i + 1) % corners.size()] - corners[i]).Length();
    return length;
}

// Where two sides cross. Their starts belong to the sides before them.
std::optional<PlanePoint> crossing(PlanePoint a, PlanePoint a_end, PlanePoint b, PlanePoint b_end)
{
    const PlanePoint along_a = a_end - a, along_b = b_end - b;
    const double turn = cross(along_a, along_b);
    if (turn == 0)
        return {};
    const double at_a = cross(b - a, along_b) / turn, at_b = cross(b - a, along_a) / turn;
    if (at_a <= 0 || at_a > 1 || at_b <= 0 || at_b > 1)
        return {};
    return a + along_a * at_a;
}

struct Loops {
    Corners outer, inner;
};

// Splits a polygon at the first crossing of its own sides.
std::optional<Loops> split_at_crossing(const Corners& corners)
{
    const size_t count = corners.size();
    for (size_t i = 0; i + 2 < count; ++i)
        for (size_t j = i + 2; j < count && !(i == 0 && j + 1 == count); ++j) {
            const auto place = crossing(corners[i], corners[i + 1], corners[j], corners[(j + 1) % count]);
            if (!place)
                continue;
            Loops loops;
            loops.outer.assign(corners.begin(), corners.begin() + ptrdiff_t(i) + 1);
            loops.outer.push_back(*place);
            loops.outer.insert(loops.outer.end(), corners.begin() + ptrdiff_t(j) + 1, corners.end());
            loops.inner.push_back(*place);
            loops.inner.insert(loops.inner.end(), corners.begin() + ptrdiff_t(i) + 1,
                               corners.begin() + ptrdiff_t(j) + 1);
            return loops;
        }
    return {};
}

// Keeps the loop that belongs to the place of the polygon before its sides were moved.
Corners without_loops(Corners corners, const Box& origin)
{
    while (auto loops = split_at_crossing(corners)) {
        const bool inner_is_shorter = length_of(loops->inner) < length_of(loops->outer);
        const bool keeps_outer =
            !Box(loops->inner).Holds(origin) || (Box(loops->outer).Holds(origin) && inner_is_shorter);
        corners = std::move(keeps_outer ? loops->outer : loops->inner);
    }
    return corners;
}

// --- Inwards: each side stays on its line, and corners lie where the lines of neighbours meet.

struct Side {
    PlanePoint start, direction;
};

PlanePoint corner_between(const Side& before, const Side& after)
{
    const double turn = cross(before.direction, after.direction);
    constexpr double parallel = 1e-9;
    if (std::abs(turn) < parallel)
        return after.start;
    return after.start + after.direction * (cross(before.direction, before.start - after.start) / turn);
}

Corners corners_of(const std::vector<Side>& sides)
{
    Corners corners;
    for (size_t i = 0; i < sides.size(); ++i)
        corners.push_back(corner_between(sides[(i + sides.size() - 1) % sides.size()], sides[i]));
    return corners;
}

// Sides that would run backwards are too short. False: there are none.
bool drop_short_sides(std::vector<Side>& sides)
{
    const Corners corners = corners_of(sides);
    std::vector<Side> left;
    for (size_t i = 0; i < sides.size(); ++i)
        if (dot(corners[(i + 1) % corners.size()] - corners[i], sides[i].direction) > 0)
            left.push_back(sides[i]);
    const bool dropped = left.size() < sides.size();
    sides = std::move(left);
    return dropped;
}

} // namespace

std::optional<TilePolygon> tile_polygon_outline(const TilePolygon& polygon, Fixed by)
{
    const Corners corners = distinct_corners(polygon);
    if (corners.size() < fewest_corners)
        return {};
    const double distance = by;
    Corners moved;
    for (size_t i = 0; i < corners.size(); ++i) {
        const PlanePoint corner = corners[i];
        const PlanePoint in = (corner - corners[(i + corners.size() - 1) % corners.size()]).Unit();
        const PlanePoint out = (corners[(i + 1) % corners.size()] - corner).Unit();
        const double turn = cross(in, out), straight = dot(in, out);
        constexpr double most_reach = 64; // of corners that point inwards
        if (turn > 0 && straight < 0) {
            moved.push_back(corner + (in + outside_of(in)) * distance);
            moved.push_back(corner + (outside_of(out) - out) * distance);
        } else if (turn == 0) {
            moved.push_back(corner + outside_of(out) * distance);
        } else {
            const double reach = std::clamp((1 - straight) / turn, -most_reach, most_reach);
            moved.push_back(corner + (outside_of(in) + in * reach) * distance);
        }
    }
    return polygon_of(without_loops(std::move(moved), Box(corners)));
}

std::optional<TilePolygon> tile_polygon_inset(const TilePolygon& polygon, Fixed by)
{
    const Corners corners = distinct_corners(polygon);
    std::vector<Side> sides;
    for (size_t i = 0; i < corners.size(); ++i) {
        const PlanePoint direction = (corners[(i + 1) % corners.size()] - corners[i]).Unit();
        sides.push_back({corners[i] - outside_of(direction) * by, direction});
    }
    while (sides.size() >= fewest_corners && drop_short_sides(sides)) {
    }
    if (sides.size() < fewest_corners)
        return {};
    const Corners moved = corners_of(sides);
    return polygon_of(without_loops(moved, Box(moved)));
}
