#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/shapes/frisket_widening.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace
{

constexpr Fixed one = 0x10000, half = 0x8000;

double length_between(TNxPoint a, TNxPoint b)
{
    return std::hypot(double(b.x) - a.x, double(b.y) - a.y);
}

TNxPoint place_between(TNxPoint a, TNxPoint b, double part)
{
    return {a.x + int32_t((double(b.x) - a.x) * part), a.y + int32_t((double(b.y) - a.y) * part)};
}

// Once around a closed line, from some way behind its first point, and on until the ring of tiles closes.
void lay_around(MosaicStep& step, const std::vector<TNxPoint>& points, double start)
{
    size_t first = 1;
    for (; first < points.size() && start > length_between(points[first - 1], points[first]); ++first)
        start -= length_between(points[first - 1], points[first]);
    if (first >= points.size())
        return;
    const double length = length_between(points[first - 1], points[first]);
    TileStroke stroke(step, place_between(points[first - 1], points[first], length > 0 ? start / length : 0));
    for (size_t i = first; i < points.size(); ++i)
        stroke.To(points[i], one);
    const TileSettings& settings = mosaic_tool().settings;
    double left = double(settings.grout) + settings.length + start;
    for (size_t i = 1; i < points.size() && left > 0; ++i) {
        stroke.To(points[i], one);
        left -= length_between(points[i - 1], points[i]);
    }
}

void mosaic_stroke_path(MosaicStep& step, const frisket& path, Fixed start)
{
    std::vector<TNxPoint> points = path.points;
    for (TNxPoint& point : points) // tiles stand between pixels
        point = {point.x - half, point.y - half};
    lay_around(step, points, start);
    for (const frisket& hole : list_members<frisket>(path.children))
        mosaic_stroke_path(step, hole, start);
}

using UsePath = std::function<void(const frisket& path)>;

void for_each_active_path(const ListLink& paths, const UsePath& use)
{
    for (const frisket& path : list_members<frisket>(paths)) {
        if (path.group)
            for_each_active_path(path.children, use);
        else if (path.flags & frisket_flag::active)
            use(path);
    }
}

// A selection without paths is traced.
void for_each_selected_path(const canvas& document, const UsePath& use)
{
    if (!picture_has_selection(&document))
        return;
    if (any_selection_path_marked(&document)) {
        for_each_active_path(document.friskets, use);
        return;
    }
    const OwnedFrisket traced(trace_mask_to_friskets(document, document.mask_bounds));
    if (traced)
        for_each_active_path(traced->children, use);
}

bool holds(const TNxRect& outer, const TNxRect& inner)
{
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

void fill_path(MosaicStep& step, const frisket& path)
{
    const TileSettings& settings = mosaic_tool().settings;
    const OwnedFrisket ring(frisket_clone(path));
    if (!ring)
        return;
    frisket_set_winding(*ring, false);
    frisket_compute_bounds(*ring);
    const double side = std::max(ring->bounds.GetWidth(), ring->bounds.GetHeight());
    const int rows = int(std::lround((side - settings.width) / settings.width)) / 2 + 1;
    Fixed inwards = settings.width / 2;
    for (int row = 0; row < rows; ++row) {
        const TNxRect before = ring->bounds;
        if (widen_frisket(*ring, -inwards) != WidenResult::Done || !frisket_compute_bounds(*ring) ||
            !holds(before, ring->bounds))
            return;
        mosaic_stroke_path(step, *ring, row % 2 ? settings.length / 2 : 0);
        inwards = settings.width + settings.grout;
    }
}

void lay_by_selection(canvas& document, void (*lay)(MosaicStep& step, const frisket& path))
{
    if (mosaic_tool().settings.width <= 0 || mosaic_tool().settings.length <= 0)
        return;
    MosaicStep step(document);
    for_each_selected_path(document, [&](const frisket& path) { lay(step, path); });
}

} // namespace

void mosaic_tiles_along_selection(canvas& document)
{
    lay_by_selection(document, [](MosaicStep& step, const frisket& path) { mosaic_stroke_path(step, path, 0); });
}

void mosaic_fill_selection_rows(canvas& document)
{
    lay_by_selection(document, fill_path);
}
