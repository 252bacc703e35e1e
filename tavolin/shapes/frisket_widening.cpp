#include "tavolin/shapes/frisket_widening.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_curves.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

namespace
{

constexpr double largest_coordinate = 16384; // pixels

using Outline = std::vector<PlanePoint>; // closed; the first point is not repeated

Outline outline_of(const std::vector<TNxPoint>& polygon)
{
    constexpr double least = 1.0 / 256;
    Outline outline;
    for (size_t i = 0; i + 1 < polygon.size(); ++i) {
        const PlanePoint point = in_pixels(polygon[i]);
        if (outline.empty() || std::abs(point.x - outline.back().x) > least ||
            std::abs(point.y - outline.back().y) > least)
            outline.push_back(point);
    }
    while (outline.size() > 1 && (outline.back() - outline.front()).Length() <= least)
        outline.pop_back();
    return outline;
}

std::vector<TNxPoint> polygon_of(const Outline& outline)
{
    std::vector<TNxPoint> polygon;
    for (const PlanePoint& point : outline)
        polygon.push_back({nearest_fixed(point.x), nearest_fixed(point.y)});
    polygon.push_back(polygon.front());
    return polygon;
}

PlanePoint direction(const Outline& outline, size_t edge)
{
    const PlanePoint way = outline[(edge + 1) % outline.size()] - outline[edge];
    const double length = way.Length();
    return length > 0 ? way * (1 / length) : way;
}

// Every corner moves to where the moved sides meet. The tip of a sharp one would fly far off: it is cut straight, and
// stands twice in both outlines.
struct MovedOutline {
    Outline before, after;
};
MovedOutline moved_outline(const Outline& outline, double distance)
{
    MovedOutline moved;
    for (size_t i = 0; i < outline.size(); ++i) {
        const PlanePoint in = direction(outline, (i + outline.size() - 1) % outline.size()),
                         out = direction(outline, i);
        const auto add_corner = [&](PlanePoint by) {
            moved.before.push_back(outline[i]);
            moved.after.push_back(outline[i] + by);
        };
        const PlanePoint beside_in = PlanePoint{in.y, -in.x} * distance,
                         beside_out = PlanePoint{out.y, -out.x} * distance;
        const double turn = cross(in, out), onwards = dot(in, out);
        if (turn * distance > 0 && onwards < 0) {
            add_corner(beside_in + in * std::abs(distance));
            add_corner(beside_out - out * std::abs(distance));
        } else if (turn != 0) {
            add_corner(beside_in - in * (distance * (onwards - 1) / turn));
        } else {
            add_corner(beside_out);
        }
    }
    return moved;
}

bool is_in_range(const Outline& outline)
{
    return std::ranges::all_of(outline, [](PlanePoint point) {
        return std::abs(point.x) < largest_coordinate && std::abs(point.y) < largest_coordinate;
    });
}

// Where two lines meet, as a part of each.
struct Meeting {
    PlanePoint place;
    double first, second;
};
std::optional<Meeting> lines_meet(PlanePoint a, PlanePoint a_end, PlanePoint b, PlanePoint b_end)
{
    const PlanePoint along_a = a_end - a, along_b = b_end - b;
    const double area = cross(along_a, along_b);
    if (area == 0)
        return {};
    const double first = cross(b - a, along_b) / area;
    return Meeting{a + along_a * first, first, cross(b - a, along_a) / area};
}

// Where one side runs through another. Sides that follow each other only touch.
std::optional<Meeting> sides_cross(const Outline& outline, size_t first, size_t second)
{
    const PlanePoint a = outline[first], a_end = outline[(first + 1) % outline.size()];
    const PlanePoint b = outline[second], b_end = outline[(second + 1) % outline.size()];
    if (std::max(a.x, a_end.x) < std::min(b.x, b_end.x) || std::max(b.x, b_end.x) < std::min(a.x, a_end.x) ||
        std::max(a.y, a_end.y) < std::min(b.y, b_end.y) || std::max(b.y, b_end.y) < std::min(a.y, a_end.y))
        return {};
    const auto is_on_side = [](double part) { return part > 1e-9 && part <= 1; };
    const std::optional<Meeting> meeting = lines_meet(a, a_end, b, b_end);
    return meeting && is_on_side(meeting->first) && is_on_side(meeting->second) ? meeting : std::nullopt;
}

// Sides that were shorter than what was taken from them run backwards now. Those beside them meet in their place.
bool drop_reversed_sides(Outline& outline, const Outline& before)
{
    const size_t count = outline.size();
    std::vector<bool> reversed(count);
    for (size_t i = 0; i < count; ++i) {
        const PlanePoint side = before[(i + 1) % count] - before[i];
        reversed[i] = side.Length() > 0 && dot(side, direction(outline, i)) <= 0; // a cut corner had no length
    }
    const auto first_good = std::ranges::find(reversed, false);
    if (first_good == reversed.end())
        return false;
    const size_t start = size_t(first_good - reversed.begin());
    Outline kept;
    std::vector<std::pair<PlanePoint, PlanePoint>> sides; // the good ones, as lines
    for (size_t k = 0; k < count; ++k) {
        const size_t i = (start + k) % count;
        if (!reversed[i])
            sides.emplace_back(outline[i], outline[(i + 1) % count]);
    }
    const auto corner = [&](size_t side) {
        const auto& [a, a_end] = sides[(side + sides.size() - 1) % sides.size()];
        const auto& [b, b_end] = sides[side];
        if ((a_end - b).Length() < 1e-9)
            return b;
        const std::optional<Meeting> meeting = lines_meet(a, a_end, b, b_end);
        return meeting && is_in_range({meeting->place}) ? meeting->place : b;
    };
    for (size_t side = 0; side < sides.size(); ++side)
        kept.push_back(corner(side));
    outline = std::move(kept);
    return outline.size() > 2;
}

double length_between(const Outline& outline, size_t first, size_t last)
{
    double length = 0;
    for (size_t i = first; i < last; ++i)
        length += (outline[(i + 1) % outline.size()] - outline[i]).Length();
    return length;
}

// Where the outline crosses itself, the longer part stays.
class LoopCutter
{
public:
    explicit LoopCutter(Outline& outline) : m_outline(outline) {}

    void Run()
    {
        for (size_t i = 0; i + 2 < m_outline.size();) {
            if (!CutAt(i))
                ++i;
        }
    }

private:
    bool CutAt(size_t& i)
    {
        for (size_t k = i + 2; k < m_outline.size(); ++k)
            if (const std::optional<Meeting> meeting = sides_cross(m_outline, i, k)) {
                Cut(i, k, meeting->place);
                return true;
            }
        return false;
    }

    void Cut(size_t& i, size_t k, PlanePoint crossing)
    {
        const double whole = length_between(m_outline, 0, m_outline.size());
        const double loop = (m_outline[i + 1] - crossing).Length() + length_between(m_outline, i + 1, k) +
                            (crossing - m_outline[k]).Length();
        const auto at = [&](size_t place) { return m_outline.begin() + ptrdiff_t(place); };
        if (loop < whole - loop) {
            m_outline.erase(at(i + 1), at(k + 1));
            m_outline.insert(at(i + 1), crossing);
        } else {
            m_outline = Outline(at(i + 1), at(k + 1));
            m_outline.push_back(crossing);
            i = 0;
        }
    }

    Outline& m_outline;
};

// Whoever comes to a crossing goes on where the other line does: the ways that this makes touch there, and never cross.
std::vector<Outline> uncrossed_parts(const Outline& outline)
{
    struct Stop {
        double on_side; // the part of the side that lies before it
        PlanePoint place;
        size_t crossing;
    };
    std::vector<std::vector<Stop>> stops(outline.size());
    size_t crossings = 0;
    for (size_t i = 0; i < outline.size(); ++i)
        for (size_t k = i + 1; k < outline.size(); ++k)
            if (const std::optional<Meeting> meeting = sides_cross(outline, i, k)) {
                stops[i].push_back({meeting->first, meeting->place, crossings});
                stops[k].push_back({meeting->second, meeting->place, crossings++});
            }

    Outline points;
    std::vector<std::vector<size_t>> meeting_points(crossings); // two each
    for (size_t i = 0; i < outline.size(); ++i) {
        points.push_back(outline[i]);
        std::ranges::sort(stops[i], {}, &Stop::on_side);
        for (const Stop& stop : stops[i]) {
            meeting_points[stop.crossing].push_back(points.size());
            points.push_back(stop.place);
        }
    }
    std::vector<size_t> next(points.size());
    for (size_t i = 0; i < next.size(); ++i)
        next[i] = (i + 1) % next.size();
    for (const std::vector<size_t>& both : meeting_points)
        std::swap(next[both[0]], next[both[1]]);

    std::vector<Outline> parts;
    std::vector<bool> taken(points.size());
    for (size_t start = 0; start < points.size(); ++start) {
        if (taken[start])
            continue;
        Outline& part = parts.emplace_back();
        for (size_t i = start; !taken[i]; i = next[i]) {
            taken[i] = true;
            part.push_back(points[i]);
        }
    }
    return parts;
}

double signed_area(const Outline& outline)
{
    double area = 0;
    for (size_t i = 0; i < outline.size(); ++i)
        area += cross(outline[i] - outline[0], outline[(i + 1) % outline.size()] - outline[0]);
    return area;
}

// On its outline, away from its corners, where it may touch others.
TNxPoint place_on(const Outline& outline)
{
    const auto side = [&](size_t i) { return outline[(i + 1) % outline.size()] - outline[i]; };
    size_t longest = 0;
    for (size_t i = 1; i < outline.size(); ++i)
        if (side(i).Length() > side(longest).Length())
            longest = i;
    return fixed_point(outline[longest] + side(longest) * 0.5);
}

WidenResult widen(frisket& path, double distance)
{
    if (path.points.empty() && !path.control_points.empty())
        points_from_control_points(path);
    const Outline corners = outline_of(path.points);
    if (corners.size() < 3)
        return WidenResult::Vanished;
    auto [before, outline] = moved_outline(corners, distance);
    if (!is_in_range(outline))
        return WidenResult::OutOfRange;
    if (!drop_reversed_sides(outline, before))
        return WidenResult::Vanished;
    LoopCutter(outline).Run();
    if (outline.size() < 3 || signed_area(outline) * signed_area(before) <= 0) // opposite sides have passed each other
        return WidenResult::Vanished;
    path.points = polygon_of(outline);
    path.control_points.clear();
    path.flags &= uint16_t(~frisket_flag::control_points);
    clean_frisket_polygon(path);
    for (frisket& hole : list_members<frisket>(path.children)) {
        const WidenResult result = widen(hole, distance);
        if (result == WidenResult::OutOfRange)
            return result;
        if (result == WidenResult::Vanished) {
            list_remove(&hole);
            frisket_dispose(&hole);
        }
    }
    return WidenResult::Done;
}

} // namespace

WidenResult widen_frisket(frisket& path, Fixed distance)
{
    const OwnedFrisket changed(frisket_clone(path));
    const WidenResult result = widen(*changed, distance / 65536.0);
    if (result != WidenResult::Done)
        return result;
    frisket_compute_bounds(*changed);
    path.points = std::move(changed->points);
    path.control_points = std::move(changed->control_points);
    path.flags = changed->flags;
    path.bounds = changed->bounds;
    frisket_list_dispose(path.children);
    frisket_list_copy(path.children, changed->children);
    return WidenResult::Done;
}

std::vector<OwnedFrisket> parts_between_crossings(const frisket& path)
{
    constexpr double least_part = 0.02; // of the largest; less is where the ends of a drawn line cross
    OwnedFrisket whole(frisket_clone(path));
    if (whole->points.empty() && !whole->control_points.empty())
        points_from_control_points(*whole);
    std::vector<Outline> outlines;
    if (list_is_empty(&path.children) && whole->points.size() > 3)
        outlines = uncrossed_parts(outline_of(whole->points));
    const auto area = [](const Outline& outline) { return std::abs(signed_area(outline)); };
    std::ranges::sort(outlines, std::greater(), area);
    std::erase_if(outlines, [&, largest = outlines.empty() ? 0 : area(outlines.front())](const Outline& outline) {
        return area(outline) <= least_part * largest;
    });

    std::vector<OwnedFrisket> parts;
    if (outlines.size() < 2) {
        parts.emplace_back(frisket_clone(path));
        return parts;
    }
    whole->control_points.clear();
    whole->flags &= uint16_t(~frisket_flag::control_points);
    for (const Outline& outline : outlines) {
        whole->points = polygon_of(outline);
        frisket_compute_bounds(*whole);
        const auto around = std::ranges::count_if(
            parts, [place = place_on(outline)](const OwnedFrisket& part) { return point_in_frisket(place, *part); });
        parts.emplace_back(frisket_clone(*whole));
        if (around % 2 == 1)
            parts.back()->flags ^= frisket_flag::inverted;
    }
    return parts;
}
