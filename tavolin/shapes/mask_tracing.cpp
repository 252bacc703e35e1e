#include "tavolin/shapes/mask_tracing.h"

#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/outline_tracing.h"
#include "tavolin/shapes/straight_sides.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace
{

constexpr Fixed one_pixel = 0x10000;
constexpr int edge_value = 128; // of the mask; below it a pixel is selected
constexpr int unselected = 255;

enum TraceText : int16_t { kProgressTitle = 295, kPathName = 297, kGroupName = 302 };

bool is_near_line(const TNxPoint& from, const TNxPoint& to, const TNxPoint& point)
{
    constexpr Fixed tolerance = one_pixel / 2;
    const bool is_flat = std::abs(from.x - to.x) > std::abs(from.y - to.y);
    const auto along = [is_flat](const TNxPoint& p) { return is_flat ? p.x : p.y; };
    const auto across = [is_flat](const TNxPoint& p) { return is_flat ? p.y : p.x; };
    Fixed line = across(from);
    if (along(to) != along(from))
        line += FracMul(across(to) - across(from), FracDiv(along(point) - along(from), along(to) - along(from)));
    return std::abs(line - across(point)) <= tolerance;
}

// Marks the points between two others that a straight line can do without.
void drop_needless(const std::vector<TNxPoint>& points, size_t first, size_t last, std::vector<bool>& needless)
{
    if (last - first < 3)
        return;
    const auto inner = points.begin() + ptrdiff_t(first) + 1, end = points.begin() + ptrdiff_t(last);
    if (std::all_of(inner, end, [&](const TNxPoint& p) { return is_near_line(points[first], points[last], p); })) {
        std::fill(needless.begin() + ptrdiff_t(first) + 1, needless.begin() + ptrdiff_t(last), true);
        return;
    }
    const size_t middle = first + (last - first) / 2;
    drop_needless(points, first, middle, needless);
    drop_needless(points, middle, last, needless);
}

// Steps of hard edges become lines. What consists of a few straight sides anyway keeps them, and its corners.
void simplify(std::vector<TNxPoint>& points)
{
    std::vector<TNxPoint> straight = points;
    constexpr int passes = 9;
    constexpr size_t span = 10;
    for (int pass = 0; pass < passes; ++pass) {
        std::vector<bool> needless(points.size(), false);
        for (size_t first = 0; first + 1 < points.size(); first += span)
            drop_needless(points, first, std::min(first + span, points.size() - 1), needless);
        size_t kept = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            if (!needless[i])
                points[kept++] = points[i];
        }
        points.resize(kept);
    }
    if (constexpr size_t few = 100; points.size() > few)
        return;
    draw_straight_sides(straight);
    // Straight sides keep specks that are left out otherwise. Recordings count the outlines.
    if (straight.size() <= points.size() && path_of_outline(points))
        points = std::move(straight);
}

TNxStringUTF8 numbered_name(TraceText text, int number)
{
    std::wstring name;
    get_ind_string_w(name, 1, text);
    if (const size_t place = name.find(L"%d"); place != name.npos)
        name.replace(place, 2, std::to_wstring(number));
    return name;
}

TNxStringUTF8 next_name(TraceText text)
{
    static int count = 0;
    return numbered_name(text, count++);
}

void name_paths(ListLink& paths)
{
    for (frisket& path : list_members<frisket>(paths)) {
        path.name = next_name(kPathName);
        name_paths(path.children);
    }
}

// --- Softness

// At which of the picture's edges a point lies: -1 left or top, 1 right or bottom, 0 none.
TNxPoint edges_at(const TNxPoint& point, const Rect& picture)
{
    const auto edge = [](Fixed place, int from, int to) {
        return place < (from + 1) * one_pixel ? -1 : place > (to - 1) * one_pixel ? 1 : 0;
    };
    return {edge(point.x, picture.left, picture.right), edge(point.y, picture.top, picture.bottom)};
}

// In pixels, with its holes and members, but not along the picture's edges: no selection ends there.
double length_within(const frisket& path, const Rect& picture)
{
    double length = 0;
    for (size_t i = 1; i < path.points.size(); ++i) {
        const TNxPoint &from = path.points[i - 1], &to = path.points[i];
        const TNxPoint first = edges_at(from, picture), last = edges_at(to, picture);
        const bool is_along_edge = (first.x && first.x == last.x) || (first.y && first.y == last.y);
        if (!is_along_edge)
            length += std::hypot(double(from.x) - to.x, double(from.y) - to.y) / one_pixel;
    }
    for (const frisket& inner : list_members<frisket>(path.children))
        length += length_within(inner, picture);
    return length;
}

// How much lies between selected and not; none of it makes 0, and half selected pixels count most.
double partly_selected(const picture& owner)
{
    const Rect area = common_rect(owner.mask_bounds, owner.Whole());
    std::vector<uint32_t> row(size_t(rect_width(area)));
    int64_t sum = 0;
    for (int v = area.top; v < area.bottom; ++v) {
        owner.pixels->pb_get(v, area.left, int(row.size()), row.data());
        for (const uint32_t pixel : row)
            sum += (pixel >> 24) * (unselected - (pixel >> 24));
    }
    return double(sum) / (unselected * unselected);
}

void set_feather(frisket& path, Fixed radius)
{
    path.feather_radius = radius;
    for (frisket& inner : list_members<frisket>(path.children))
        set_feather(inner, radius);
}

// By as much as is partly selected along its outline. Smooth edges alone are not soft.
void soften_as_mask(frisket& outline, const picture& owner)
{
    constexpr double radius_of_share = 2.9, least = 1, most = 50; // pixels
    const Rect whole = owner.Whole();
    const double share = partly_selected(owner) / std::max(length_within(outline, whole), 1.0);
    const double radius = std::min(radius_of_share * share, most);
    if (radius < least)
        return;
    const Fixed feather = Fixed(radius * one_pixel);
    const Fixed beyond = box_blur_reach({}, feather).right * one_pixel;
    frisket_apply_points(outline, [&](TNxPoint& point) { // or it would fade at the picture's edges
        const TNxPoint edges = edges_at(point, whole);
        point = {point.x + edges.x * beyond, point.y + edges.y * beyond};
    });
    frisket_compute_bounds(outline);
    set_feather(outline, feather);
}

} // namespace

frisket* trace_mask_to_friskets(const picture& source, Rect area)
{
    area = common_rect(area, source.Whole());
    if (is_empty_rect(area))
        return nullptr;
    DocumentProgress progress(kProgressTitle, rect_height(area));
    std::vector<uint32_t> pixels(size_t(rect_width(area)));
    const auto read = [&](int row, std::span<int> numbers) {
        source.pixels->pb_get(row, area.left, int(pixels.size()), pixels.data());
        std::ranges::transform(pixels, numbers.begin(), [](uint32_t pixel) { return int(pixel >> 24) - edge_value; });
        progress.Advance();
    };
    std::vector<OwnedFrisket> paths = trace_outlines({area, unselected - edge_value, read}, simplify);
    if (paths.empty())
        return nullptr;
    OwnedFrisket group(new frisket);
    group->group = true;
    group->name = next_name(kGroupName);
    for (OwnedFrisket& path : paths)
        list_append(&group->children, path.release());
    name_paths(group->children);
    frisket_compute_bounds(*group);
    return group.release();
}

frisket* trace_selection_to_friskets(const picture& owner)
{
    frisket* const outline = trace_mask_to_friskets(owner, owner.mask_bounds);
    if (!outline)
        return nullptr;
    outline->open = true;
    soften_as_mask(*outline, owner);
    return outline;
}
