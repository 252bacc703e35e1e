#include "tavolin/shapes/path_distances.h"

#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/outline_filler.h"
#include "tavolin/shapes/outline_tracing.h"
#include "tavolin/shapes/polygon_coverage.h"
#include "tavolin/shapes/straight_sides.h"

#include <algorithm>
#include <cmath>

namespace
{

// --- What the paths cover

bool has_curves(const frisket& path)
{
    bool found = !path.control_points.empty();
    for (const frisket& hole : list_members<frisket>(path.children))
        found = found || has_curves(hole);
    return found;
}

void add_lines(const frisket& path, OutlineFiller& filler)
{
    for (size_t i = 1; i < path.points.size(); ++i)
        filler.AddLine(path.points[i - 1], path.points[i]);
    for (const frisket& hole : list_members<frisket>(path.children))
        add_lines(hole, filler);
}

void lay_path(const frisket& path, const Rect& area, ByteArea& covered)
{
    const bool is_inverted = path.flags & frisket_flag::inverted;
    OutlineFiller filler(path.flags & frisket_flag::winding ? FillRule::NonZero : FillRule::EvenOdd, {}, area);
    add_lines(path, filler);
    filler.Fill([&](int row, int left, std::span<const int32_t> coverage) {
        uint8_t* value = covered.Row(area.top + row) + (area.left - covered.bounds.left) + left;
        for (const int32_t part : coverage) {
            const int left_over = 255 - std::clamp((part * 255 + 0x8000) >> 16, 0, 255);
            const int before = is_inverted ? *value : 255 - *value;
            const int after = (before * left_over + 127) / 255;
            *value++ = uint8_t(is_inverted ? after : 255 - after);
        }
    });
}

// Specks, of which grain has hundreds of thousands, have no corners to sharpen.
void draw_outlines_with_corners(std::vector<TNxPoint>& outline)
{
    constexpr size_t around_two_pixels = 7;
    if (outline.size() > around_two_pixels)
        draw_straight_sides(outline);
    else
        outline.clear();
}

// --- The area to measure

// Corners reach farther than the sides between them.
int reach_of(double distance)
{
    return int(std::ceil(std::max(distance, 0.0) * 1.42)) + 4;
}

Rect area_around(FrisketSpan paths, const Rect& picture, double farthest)
{
    constexpr int kept_beyond_picture = 500, largest_reach = 7000; // all of it has to fit into a Rect
    Rect bounds = {};
    for (const frisket* const path : paths)
        if (!(path->flags & frisket_flag::inverted))
            bounds = united_areas(bounds, frisket_pixels(*path));
    const int beyond = kept_beyond_picture + std::min(reach_of(std::abs(farthest)), largest_reach);
    const Rect area = common_rect(widened_rect(bounds, reach_of(farthest)), widened_rect(picture, beyond));
    return is_empty_rect(area) ? Rect{} : area;
}

} // namespace

OwnedFrisket frisket_as_polygon(const frisket& path)
{
    constexpr Fixed tolerance = 0x1000;
    OwnedFrisket polygon(frisket_clone(path));
    points_from_control_points(*polygon, tolerance);
    polygon->control_points.clear();
    frisket_compute_bounds(*polygon);
    return polygon;
}

ByteArea covered_by_friskets(FrisketSpan paths, const Rect& area)
{
    std::vector<const frisket*> polygons(paths.begin(), paths.end());
    std::vector<OwnedFrisket> without_curves;
    for (const frisket*& path : polygons)
        if (has_curves(*path))
            path = without_curves.emplace_back(frisket_as_polygon(*path)).get();
    ByteArea covered(area, 0);
    RowBands(area).ForEach([&](size_t, int first, int end) {
        const Rect band = {int16_t(first), area.left, int16_t(end), area.right};
        for (const frisket* const path : polygons)
            if (const Rect touched = common_rect(frisket_pixels(*path), band); !is_empty_rect(touched))
                lay_path(*path, touched, covered);
    });
    return covered;
}

PathDistances::PathDistances(FrisketSpan paths, const Rect& picture, double farthest)
    : m_distances(covered_by_friskets(paths, area_around(paths, picture, farthest)))
{
    if (farthest != 0)
        for (const OwnedFrisket& outline : TraceAt(0, Area(), 0, draw_outlines_with_corners))
            SharpenCorners(*outline, farthest);
}

std::vector<OwnedFrisket> PathDistances::OutlinesAt(double distance, const Rect& within, int beyond) const
{
    return TraceAt(distance, within, beyond, draw_straight_sides);
}

std::vector<OwnedFrisket> PathDistances::TraceAt(double distance, const Rect& within, int beyond,
                                                 SimplifyOutline simplify) const
{
    constexpr float one = 4096; // of a pixel
    const Rect area = common_rect(within, Area());
    if (is_empty_rect(area))
        return {};
    const auto read = [&](int row, std::span<int> numbers) {
        const std::span<const float> values = m_distances.Row(std::clamp<int>(row, area.top, area.bottom - 1))
                                                  .subspan(size_t(area.left - Area().left), size_t(rect_width(area)));
        const auto inner = numbers.begin() + beyond;
        const auto end = std::ranges::transform(values, inner, [&](float value) {
                             return int(std::clamp((value - float(distance)) * one, -one, one));
                         }).out;
        std::fill(numbers.begin(), inner, *inner);
        std::fill(end, numbers.end(), *(end - 1));
    };
    return trace_outlines({widened_rect(area, beyond), int(one), read}, simplify);
}

// A side tells its direction only as far as it is long.
void PathDistances::SharpenCorners(const frisket& path, double farthest)
{
    constexpr double least_side = 3, told_by_side = 3, beyond = 2;
    const auto way_from = [&](size_t i) { return in_pixels(path.points[i + 1]) - in_pixels(path.points[i]); };
    const size_t count = path.points.size() - 1;
    for (size_t i = 0; i < count; ++i) {
        const PlanePoint in = way_from((i + count - 1) % count), out = way_from(i);
        const double shorter = std::min(in.QuickLength(), out.QuickLength());
        if (cross(in, out) * farthest > 0 && shorter >= least_side)
            SharpenCorner(in_pixels(path.points[i]), in.Unit(), out.Unit(), farthest > 0 ? 1 : -1,
                          std::min(std::abs(farthest), told_by_side * shorter) + beyond);
    }
    for (const frisket& hole : list_members<frisket>(path.children))
        SharpenCorners(hole, farthest);
}

// For all that lies beyond both sides, the nearest place of the edge is the tip. There the distance counts from the
// lines that the sides lie on; a corner sharper than a right angle is cut straight.
void PathDistances::SharpenCorner(PlanePoint corner, PlanePoint in, PlanePoint out, int side, double reach)
{
    constexpr double too_little_to_see = 1.0 / 32, half = 0.5;
    constexpr double end = 4; // of a side, where pixels are too coarse to tell it
    const PlanePoint beside_in = PlanePoint{in.y, -in.x} * side, beside_out = PlanePoint{out.y, -out.x} * side;
    const PlanePoint ahead = (beside_in + beside_out + in - out).Unit();
    const double cut = dot(ahead, beside_in + in);
    if (reach - reach * dot(ahead, beside_in) < too_little_to_see)
        return;

    TNxRect bounds;
    bounds.SetInvalid();
    for (const PlanePoint way : {in * -end, out * end, beside_in * reach - in * end, (beside_in + in) * reach,
                                 beside_out * reach + out * end, (beside_out - out) * reach})
        bounds.UnionPt(fixed_point(corner + way));
    const Rect pixels = common_rect(Area(), pixels_around(bounds));
    for (int v = pixels.top; v < pixels.bottom; ++v) {
        float* const row = m_distances.Row(v).data() - Area().left;
        for (int h = pixels.left; h < pixels.right; ++h) {
            const PlanePoint way = PlanePoint{h + half, v + half} - corner;
            if (dot(way, in) < -end || dot(way, out) > end || row[h] * float(side) <= 0)
                continue;
            const double away = std::max({dot(way, beside_in), dot(way, beside_out), dot(way, ahead) / cut});
            if (away < std::min<double>(row[h] * side, reach))
                row[h] = float(away * side);
        }
    }
}
