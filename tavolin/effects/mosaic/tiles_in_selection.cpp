#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/mosaic/tile_laying.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/shapes/path_distances.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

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

// A selection without paths is traced.
void lay_by_selection(canvas& document, void (*lay)(MosaicStep& step, const std::vector<frisket*>& paths))
{
    if (mosaic_tool().settings.width <= 0 || mosaic_tool().settings.length <= 0 || !picture_has_selection(&document))
        return;
    OwnedFrisket traced;
    if (!any_selection_path_marked(&document))
        traced.reset(trace_mask_to_friskets(document, document.mask_bounds));
    MosaicStep step(document);
    lay(step, selecting_friskets(traced ? traced->children : document.friskets));
}

void lay_along(MosaicStep& step, const std::vector<frisket*>& paths)
{
    for (const frisket* const path : paths)
        mosaic_stroke_path(step, *path, 0);
}

void fill_with_rows(MosaicStep& step, const std::vector<frisket*>& paths)
{
    const TileSettings& settings = mosaic_tool().settings;
    const Rect picture = step.Document().Whole();
    const PathDistances selected(paths, picture, -std::max(picture.right, picture.bottom));
    Fixed inwards = settings.width / 2;
    Rect area = selected.Area();
    for (int row = 0; !is_empty_rect(area); ++row, inwards += settings.width + settings.grout) {
        const std::vector<OwnedFrisket> rings = selected.OutlinesAt(-inwards / 65536.0, std::exchange(area, {}));
        for (const OwnedFrisket& ring : rings) {
            mosaic_stroke_path(step, *ring, row % 2 ? settings.length / 2 : 0);
            area = united_areas(area, frisket_pixels(*ring));
        }
    }
}

} // namespace

void mosaic_tiles_along_selection(canvas& document)
{
    lay_by_selection(document, lay_along);
}

void mosaic_fill_selection_rows(canvas& document)
{
    lay_by_selection(document, fill_with_rows);
}
