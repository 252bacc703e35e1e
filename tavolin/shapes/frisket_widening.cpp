#include "tavolin/shapes/frisket_widening.h"

#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/moved_sides.h"
#include "tavolin/shapes/path_distances.h"

#include <algorithm>

namespace
{

bool any_point_lies_in(const frisket& path, const frisket& other)
{
    constexpr size_t looks = 16;
    const size_t step = path.points.size() / looks + 1;
    for (size_t i = 0; i < path.points.size(); i += step)
        if (point_in_frisket(path.points[i], other))
            return true;
    return false;
}

bool lie_together(const frisket& a, const frisket& b)
{
    return a.bounds.RectInRect(b.bounds) && (any_point_lies_in(a, b) || any_point_lies_in(b, a));
}

double area_of(const TNxRect& bounds)
{
    return double(bounds.GetWidth()) * bounds.GetHeight();
}

// 1: they are the same; 0: they have nothing in common.
double likeness(const TNxRect& a, const TNxRect& b)
{
    TNxRect common = a;
    common.Intersect(b, true);
    const double shared = area_of(common);
    return shared / std::max(area_of(a) + area_of(b) - shared, 1.0);
}

// What is cut out, and small pieces beside it, say nothing about the rest.
const frisket& most_alike(FrisketSpan paths, const frisket& place)
{
    const frisket* found = paths.back();
    const bool all_alike =
        std::ranges::all_of(paths, [&](const frisket* path) { return path->feather_radius == found->feather_radius; });
    if (all_alike)
        return *found;
    double most = 0;
    for (const frisket* const path : paths) {
        if (path->flags & frisket_flag::inverted || !lie_together(*path, place))
            continue;
        if (const double alike = likeness(path->bounds, place.bounds); alike >= most) {
            most = alike;
            found = path;
        }
    }
    return *found;
}

std::vector<OwnedFrisket> taken_over(FrisketSpan paths, std::vector<OwnedFrisket> made)
{
    for (const OwnedFrisket& path : made) {
        const frisket& old = most_alike(paths, *path);
        path->flags |= frisket_flag::active | frisket_flag::picked;
        path->feather_radius = old.feather_radius;
        path->opacity = old.opacity;
        path->render_mode = old.render_mode;
        path->name = old.name;
    }
    return made;
}

// How far soft edges reach, in pixels.
int softness_of(FrisketSpan paths)
{
    const frisket* const softest = *std::ranges::max_element(paths, {}, &frisket::feather_radius);
    return softest->feather_radius < 0x10000 ? 0 : box_blur_reach({}, softest->feather_radius).right;
}

// A single simple outline keeps its own corners. None: it has to be measured.
std::vector<OwnedFrisket> with_moved_sides(FrisketSpan paths, double distance)
{
    std::vector<OwnedFrisket> made;
    if (paths.size() != 1 || !list_is_empty(&paths.front()->children))
        return made;
    if (auto moved = polygon_with_moved_sides(frisket_as_polygon(*paths.front())->points, distance)) {
        made.emplace_back(new frisket)->points = std::move(*moved);
        frisket_compute_bounds(*made.front());
    }
    return made;
}

} // namespace

std::vector<OwnedFrisket> widened_friskets(FrisketSpan paths, double distance, const Rect& picture)
{
    std::vector<OwnedFrisket> made = with_moved_sides(paths, distance);
    if (made.empty())
        made = PathDistances(paths, picture, distance).OutlinesAt(distance);
    return taken_over(paths, std::move(made));
}

FrisketBorder border_of_friskets(FrisketSpan paths, double distance, const Rect& picture)
{
    const TNxRect inside = {0, 0, picture.right * 0x10000, picture.bottom * 0x10000};
    std::vector<OwnedFrisket> moved = with_moved_sides(paths, distance);
    if (!moved.empty() && inside.RectInside(moved.front()->bounds))
        return {taken_over(paths, std::move(moved)), {}};

    const PathDistances selected(paths, picture, distance);
    FrisketBorder border;
    const int softness = softness_of(paths);
    border.outer = taken_over(paths, selected.OutlinesAt(distance, picture, softness));
    if (softness > 0)
        border.inner = taken_over(paths, selected.OutlinesAt(0, picture, softness));
    else if (std::ranges::any_of(paths, [](const frisket* path) { return path->flags & frisket_flag::inverted; }))
        border.inner = taken_over(paths, selected.OutlinesAt(0));
    return border;
}

std::vector<OwnedFrisket> united_friskets(FrisketSpan paths, const Rect& picture)
{
    return taken_over(paths, PathDistances(paths, picture, 0).OutlinesAt(0));
}

bool friskets_cover(FrisketSpan paths, const Rect& area)
{
    constexpr uint8_t half = 128;
    Rect bounds = {};
    for (const frisket* const path : paths)
        bounds = united_areas(bounds, frisket_pixels(*path));
    return common_rect(bounds, area) == area &&
           std::ranges::all_of(covered_by_friskets(paths, area).All(), [](uint8_t covered) { return covered >= half; });
}
