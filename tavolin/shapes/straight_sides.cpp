#include "tavolin/shapes/straight_sides.h"

#include "nxcore/geometry/plane_point.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr double tolerance = 1.0 / 16; // pixels

using Outline = std::vector<PlanePoint>; // closed; the first point is not repeated

double distance_from_side(PlanePoint start, PlanePoint end, PlanePoint point)
{
    const PlanePoint side = end - start, way = point - start;
    const double square = dot(side, side);
    const double along = square > 0 ? std::clamp(dot(way, side) / square, 0.0, 1.0) : 0;
    return (way - side * along).QuickLength();
}

size_t farthest_from(const Outline& outline, size_t start)
{
    const auto away = [&](PlanePoint point) { return (point - outline[start]).QuickLength(); };
    return size_t(std::ranges::max_element(outline, {}, away) - outline.begin());
}

// The point between two others that is farthest from the side between them. Nothing: all are near enough.
std::optional<size_t> farthest_between(const Outline& outline, size_t first, size_t last, size_t start, size_t end)
{
    const PlanePoint from = outline[first], to = outline[last % outline.size()];
    std::optional<size_t> farthest;
    double distance = tolerance;
    for (size_t i = start; i < end; ++i)
        if (const double away = distance_from_side(from, to, outline[i]); away > distance) {
            distance = away;
            farthest = i;
        }
    return farthest;
}

// Long ones are divided around their middle if they can be: those of combs would lose one tooth at a time.
std::optional<size_t> dividing_point(const Outline& outline, size_t first, size_t last)
{
    constexpr size_t is_long = 2000;
    std::optional<size_t> point;
    if (const size_t quarter = (last - first) / 4; last - first > is_long)
        point = farthest_between(outline, first, last, first + quarter, last - quarter);
    return point ? point : farthest_between(outline, first, last, first + 1, last);
}

// Between two points a side is enough, or else it goes by way of another one.
Outline long_sides(const Outline& outline)
{
    const size_t count = outline.size(), opposite = farthest_from(outline, 0);
    std::vector<bool> kept(count);
    std::vector<std::pair<size_t, size_t>> open = {{0, opposite}, {opposite, count}};
    while (!open.empty()) {
        const auto [first, last] = open.back();
        open.pop_back();
        kept[first] = true;
        if (const std::optional<size_t> point = dividing_point(outline, first, last)) {
            open.emplace_back(first, *point);
            open.emplace_back(*point, last);
        }
    }
    Outline sides;
    for (size_t i = 0; i < count; ++i)
        if (kept[i])
            sides.push_back(outline[i]);
    return sides;
}

PlanePoint side_of(const Outline& outline, size_t i)
{
    return outline[(i + 1) % outline.size()] - outline[i];
}

// Where two long sides meet, whose ends the pixels there were too coarse to tell. Nothing: there is something else
// between them.
std::optional<PlanePoint> cut_corner(const Outline& outline, size_t before, size_t after)
{
    constexpr double longest_cut = 10, least_side = 3, most_beside = 0.45, widest_tip = 2;
    const size_t count = outline.size(), first = (before + 1) % count;
    const PlanePoint end = outline[first], start = outline[after];
    const PlanePoint in = side_of(outline, before), out = side_of(outline, after);
    const PlanePoint along = in.Unit(), along_after = out.Unit();
    const double turn = cross(along, along_after);
    const double beyond = cross(start - end, along_after) / turn, ahead = cross(end - start, along) / turn;
    if (turn == 0 || beyond < 0 || ahead < 0)
        return {};
    const PlanePoint corner = end + along * beyond;
    const double sharpness = -dot(along, along_after); // the cosine of its angle
    const auto lies_on_first = [&](size_t i) { return std::abs(cross(along, outline[i] - end)) < most_beside; };
    const auto lies_on_second = [&](size_t i) {
        return std::abs(cross(along_after, outline[i] - start)) < most_beside;
    };
    double cut = 0, tip = 0, to_corner = (corner - start).QuickLength();
    for (size_t i = first; i != after; i = (i + 1) % count) {
        const size_t next = (i + 1) % count;
        const double length = side_of(outline, i).QuickLength();
        if (!lies_on_first(i) && !lies_on_second(i))
            return {};
        cut += length;
        tip += (lies_on_first(i) && lies_on_first(next)) || (lies_on_second(i) && lies_on_second(next)) ? 0 : length;
        to_corner = std::min(to_corner, (corner - outline[i]).QuickLength());
    }
    // Where the sides come nearer to each other than a pixel, they cover none by half.
    const double farthest_tip = std::clamp(0.5 * std::sqrt((1 + sharpness) / (1 - sharpness)) + 0.5, 1.0, 3.0);
    const double least = std::max(least_side, cut);
    const bool is_cut = cut <= longest_cut && tip <= widest_tip && to_corner <= farthest_tip;
    return is_cut && in.QuickLength() >= least && out.QuickLength() >= least ? std::optional(corner) : std::nullopt;
}

// A side is kept or dropped, never both.
Outline with_sharp_corners(const Outline& outline)
{
    constexpr size_t most_short_sides = 6;
    const size_t count = outline.size();
    std::vector<std::optional<PlanePoint>> starts(outline.begin(), outline.end());
    std::vector<bool> kept(count);
    for (size_t side = 0; side < count; ++side) {
        size_t between = 0;
        while (between < std::min(most_short_sides, count - 2) && !kept[(side + between + 1) % count])
            ++between;
        for (; between > 0 && starts[side]; --between) {
            const size_t after = (side + between + 1) % count;
            const std::optional<PlanePoint> corner = starts[after] ? cut_corner(outline, side, after) : std::nullopt;
            if (!corner)
                continue;
            for (size_t i = 1; i <= between; ++i)
                starts[(side + i) % count].reset();
            starts[after] = corner;
            kept[side] = kept[after] = true;
            break;
        }
    }
    Outline sharp;
    for (const std::optional<PlanePoint>& start : starts)
        if (start)
            sharp.push_back(*start);
    return sharp;
}

// Where a corner went back to its place, its sides are straighter than they were. Never two in a row: curves stay.
Outline without_needless_points(const Outline& outline)
{
    constexpr double hardly_any = tolerance / 2;
    const size_t count = outline.size();
    Outline needed;
    bool dropped = false;
    for (size_t i = 0; i < count; ++i) {
        const PlanePoint before = outline[(i + count - 1) % count], after = outline[(i + 1) % count];
        dropped = !dropped && distance_from_side(before, after, outline[i]) < hardly_any;
        if (!dropped)
            needed.push_back(outline[i]);
    }
    return needed;
}

} // namespace

void draw_straight_sides(std::vector<TNxPoint>& outline)
{
    Outline points;
    for (size_t i = 0; i + 1 < outline.size(); ++i)
        points.push_back(in_pixels(outline[i]));
    if (points.size() < 4)
        return;
    std::ranges::rotate(points, points.begin() + ptrdiff_t(farthest_from(points, 0))); // to where it turns
    Outline sides = long_sides(points);
    if (sides.size() > 3)
        sides = without_needless_points(with_sharp_corners(sides));
    outline.clear();
    for (const PlanePoint place : sides)
        outline.push_back(fixed_point(place));
    outline.push_back(outline.front());
}
