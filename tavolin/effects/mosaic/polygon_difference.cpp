#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/mosaic/tile_polygon.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Both outlines are cut where they meet, so that each part lies wholly inside or outside of the other polygon. What
// bounds the difference is then joined again: parts of the first polygon outside of the second, and parts of the second
// one inside of the first, the other way round.

namespace
{

constexpr double tolerance = 2; // in 65536ths of a pixel: places of crossings are rounded

struct Part {
    TNxPoint from, to;

    friend bool operator==(const Part&, const Part&) = default;
    Part Reversed() const { return {to, from}; }
    TNxPoint Middle() const { return {int32_t((int64_t(from.x) + to.x) / 2), int32_t((int64_t(from.y) + to.y) / 2)}; }
};
using Parts = std::vector<Part>;

TNxRect bounds_of(const Part& part)
{
    constexpr auto margin = int32_t(tolerance);
    return {std::min(part.from.x, part.to.x) - margin, std::min(part.from.y, part.to.y) - margin,
            std::max(part.from.x, part.to.x) + margin, std::max(part.from.y, part.to.y) + margin};
}

Parts sides_of(const TilePolygon& polygon)
{
    const TilePoints& points = polygon.Points();
    Parts sides;
    for (size_t i = 0; i < points.size(); ++i)
        if (const Part side = {points[i], points[(i + 1) % points.size()]}; side.from != side.to)
            sides.push_back(side);
    return sides;
}

// --- Cutting

bool lies_on(TNxPoint place, const Part& side)
{
    const PlanePoint way = plane_point(side.to) - plane_point(side.from);
    const PlanePoint to_place = plane_point(place) - plane_point(side.from);
    const double along = dot(to_place, way.Unit());
    return along > -tolerance && along < way.Length() + tolerance && std::abs(cross(way.Unit(), to_place)) <= tolerance;
}

// Ends that lie on the other side are places to cut at; without any, the crossing is.
std::vector<TNxPoint> common_places(const Part& a, const Part& b)
{
    std::vector<TNxPoint> places;
    if (!bounds_meet(bounds_of(a), bounds_of(b)))
        return places;
    for (const TNxPoint end : {b.from, b.to})
        if (lies_on(end, a))
            places.push_back(end);
    for (const TNxPoint end : {a.from, a.to})
        if (lies_on(end, b))
            places.push_back(end);
    if (!places.empty())
        return places;
    const PlanePoint along_a = plane_point(a.to) - plane_point(a.from),
                     along_b = plane_point(b.to) - plane_point(b.from);
    const PlanePoint apart = plane_point(b.from) - plane_point(a.from);
    const double turn = cross(along_a, along_b);
    const double at_a = cross(apart, along_b) / turn, at_b = cross(apart, along_a) / turn;
    if (!(at_a > 0 && at_a < 1 && at_b > 0 && at_b < 1)) // also when they are parallel
        return places;
    const PlanePoint place = plane_point(a.from) + along_a * at_a;
    return {{int32_t(std::lround(place.x)), int32_t(std::lround(place.y))}};
}

struct CutSide {
    Part side;
    std::vector<TNxPoint> cuts;

    void AddPartsTo(Parts& parts)
    {
        const PlanePoint way = plane_point(side.to) - plane_point(side.from);
        std::ranges::sort(cuts, {}, [&](TNxPoint cut) { return dot(plane_point(cut) - plane_point(side.from), way); });
        cuts.push_back(side.to);
        TNxPoint from = side.from;
        for (const TNxPoint cut : cuts)
            if (cut != from) {
                parts.push_back({from, cut});
                from = cut;
            }
    }
};

struct CutOutlines {
    Parts first, second;
};

CutOutlines cut_outlines(const TilePolygon& first, const TilePolygon& second)
{
    std::vector<CutSide> a, b;
    for (const Part& side : sides_of(first))
        a.push_back({side, {}});
    for (const Part& side : sides_of(second))
        b.push_back({side, {}});
    for (CutSide& from_first : a)
        for (CutSide& from_second : b)
            for (const TNxPoint place : common_places(from_first.side, from_second.side)) {
                from_first.cuts.push_back(place);
                from_second.cuts.push_back(place);
            }
    CutOutlines outlines;
    for (CutSide& side : a)
        side.AddPartsTo(outlines.first);
    for (CutSide& side : b)
        side.AddPartsTo(outlines.second);
    return outlines;
}

// --- Joining

bool is_among(const Part& part, const Parts& parts)
{
    return std::ranges::find(parts, part) != parts.end();
}

// Where both outlines run together, the first one counts if the polygons lie on different sides of it.
Parts border_of_difference(const TilePolygon& first, const TilePolygon& second)
{
    const auto [of_first, of_second] = cut_outlines(first, second);
    Parts border;
    for (const Part& part : of_first)
        if (!is_among(part, of_second) && (is_among(part.Reversed(), of_second) || !second.Contains(part.Middle())))
            border.push_back(part);
    for (const Part& part : of_second)
        if (!is_among(part, of_first) && !is_among(part.Reversed(), of_first) && first.Contains(part.Middle()))
            border.push_back(part.Reversed());
    return border;
}

double direction_of(const Part& part)
{
    const PlanePoint way = plane_point(part.to) - plane_point(part.from);
    return std::atan2(way.y, way.x);
}

// Where pieces touch at a corner, the sharpest turn to the right stays on the same one. End: there is none.
Parts::iterator next_part(Parts& parts, const Part& last)
{
    const auto turn_right = [back = direction_of(last.Reversed())](const Part& part) {
        const double turn = back - direction_of(part);
        return turn <= 0 ? turn + 2 * std::numbers::pi : turn;
    };
    auto best = parts.end();
    for (auto part = parts.begin(); part != parts.end(); ++part)
        if (part->from == last.to && (best == parts.end() || turn_right(*part) < turn_right(*best)))
            best = part;
    return best;
}

// Nothing: an outline does not close, since rounding took a part of it away.
std::optional<std::vector<TilePolygon>> joined(Parts parts)
{
    std::vector<TilePolygon> pieces;
    while (!parts.empty()) {
        Part part = parts.back();
        parts.pop_back();
        TilePoints points = {part.from};
        while (part.to != points.front()) {
            const auto next = next_part(parts, part);
            if (next == parts.end())
                return {};
            part = *next;
            parts.erase(next);
            points.push_back(part.from);
        }
        if (TilePolygon piece(std::move(points)); piece.Points().size() > 2 && piece.IsClockwise())
            pieces.push_back(std::move(piece));
    }
    return pieces;
}

TilePolygon moved(const TilePolygon& polygon, int32_t by)
{
    TilePoints points = polygon.Points();
    for (TNxPoint& point : points)
        point = {point.x + by, point.y + by};
    return TilePolygon(std::move(points));
}

} // namespace

std::vector<TilePolygon> tile_polygon_subtract(const TilePolygon& polygon, const TilePolygon& without)
{
    const TilePolygon first = polygon.Clockwise(), second = without.Clockwise();
    // Hardly visible moves part outlines that lie too close together to be told apart.
    for (const int32_t by : {0, 17, -23, 61})
        if (auto pieces = joined(border_of_difference(first, moved(second, by))))
            return *pieces;
    return {polygon};
}
