#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/frisket.h"

#include <algorithm>
#include <numeric>

namespace
{

void include_point(TNxRect& bounds, TNxPoint point)
{
    bounds.left = std::min(bounds.left, point.x);
    bounds.top = std::min(bounds.top, point.y);
    bounds.right = std::max(bounds.right, point.x);
    bounds.bottom = std::max(bounds.bottom, point.y);
}

// The curve stays within the polygon of its control points.
void include_control_polygon(TNxRect& bounds, const frisket& path)
{
    for (const FrisketControlPoint& point : path.control_points) {
        include_point(bounds, point.anchor);
        const bool is_last = &point == &path.control_points.back();
        if (is_last && !(path.flags & frisket_flag::bezier_closed))
            return;
        include_point(bounds, point.c1);
        include_point(bounds, point.c2);
    }
}

// Whether a ray from the point towards greater x crosses the edge. The lower end of an edge does not count, so that
// two edges that meet on the ray count once.
bool ray_crosses(TNxPoint from, TNxPoint to, TNxPoint point)
{
    if (from.y == to.y)
        return false;
    const auto& [low, high] = from.y < to.y ? std::pair(from, to) : std::pair(to, from);
    if (std::max(from.x, to.x) < point.x || point.y <= low.y || point.y > high.y)
        return false;
    if (point.x < std::min(from.x, to.x))
        return true;
    const int64_t dx = int64_t(point.x) - high.x, dy = int64_t(point.y) - high.y;
    return dx * (int64_t(low.y) - high.y) - dy * (int64_t(low.x) - high.x) > 0;
}

bool point_in_polygon(TNxPoint point, const std::vector<TNxPoint>& polygon)
{
    bool inside = false;
    for (size_t i = 1; i < polygon.size(); ++i)
        inside ^= ray_crosses(polygon[i - 1], polygon[i], point);
    return inside;
}

using InsideTest = bool (*)(TNxPoint point, const frisket& path);

bool any_contains(const ListLink& list, TNxPoint point, InsideTest is_inside)
{
    return std::ranges::any_of(list_members<frisket>(list),
                               [=](const frisket& path) { return is_inside(point, path); });
}

} // namespace

bool frisket_compute_bounds(frisket& path)
{
    path.bounds.SetInvalid();
    if (!path.group) {
        for (const TNxPoint& point : path.points)
            include_point(path.bounds, point);
        if (path.points.empty() || path.flags & frisket_flag::control_points) // else they only say how it was drawn
            include_control_polygon(path.bounds, path);
    }
    for (frisket& child : list_members<frisket>(path.children)) {
        if (frisket_compute_bounds(child))
            path.bounds.Union(child.bounds);
    }
    return path.bounds.Valid();
}

bool point_in_frisket(TNxPoint point, const frisket& path)
{
    if (path.flags & frisket_flag::hidden)
        return false;
    if (path.group)
        return any_contains(path.children, point, point_in_frisket);
    if (path.flags & frisket_flag::control_points)
        return frisket_cp_point_in(point, path);
    return point_in_polygon(point, path.points) && !any_contains(path.children, point, point_in_frisket);
}

bool frisket_begins_in(const frisket& inner, const frisket& outer)
{
    if (inner.points.empty())
        return false;
    const TNxPoint first = inner.points.front();
    const auto next = std::ranges::find_if(inner.points, [&](TNxPoint point) { return point != first; });
    const TNxPoint second = next == inner.points.end() ? first : *next;
    return point_in_frisket({std::midpoint(first.x, second.x), std::midpoint(first.y, second.y)}, outer);
}

bool frisket_cp_point_in(TNxPoint point, const frisket& path)
{
    constexpr Fixed quarter_pixel = 0x4000;
    if (path.group)
        return any_contains(path.children, point, frisket_cp_point_in);
    if (!(path.flags & frisket_flag::bezier_closed))
        return false;
    const auto& anchors = path.control_points;
    bool inside = false;
    for (size_t i = 0; i < anchors.size(); ++i) {
        const TNxPoint next = anchors[(i + 1) % anchors.size()].anchor;
        const auto line = flatten_segment({anchors[i].anchor, anchors[i].c1, anchors[i].c2, next}, quarter_pixel);
        for (size_t k = 1; k < line.size(); ++k)
            inside ^= ray_crosses(line[k - 1].point, line[k].point, point);
    }
    return inside && !any_contains(path.children, point, frisket_cp_point_in);
}

bool frisket_is_counterclockwise(const frisket& path)
{
    constexpr double pixel = 65536;
    double area = 0;
    for (size_t i = 1; i < path.points.size(); ++i) {
        const TNxPoint& from = path.points[i - 1];
        const TNxPoint& to = path.points[i];
        const double height = (double(from.y) + to.y - 2.0 * path.points.front().y) / pixel;
        area += height * ((double(to.x) - from.x) / pixel);
    }
    return area >= 0;
}

void frisket_set_winding(frisket& path, bool counterclockwise)
{
    if (frisket_is_counterclockwise(path) != counterclockwise)
        std::ranges::reverse(path.points);
    for (frisket& child : list_members<frisket>(path.children))
        frisket_set_winding(child, !counterclockwise);
}
