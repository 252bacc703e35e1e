#include "tavolin/document/shape_outline.h"

#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr Fixed whole = 0x10000;
constexpr Fixed bounds_tolerance = 0x1000; // nothing that is drawn may lie outside by an amount that shows

int32_t nearest(double value)
{
    return int32_t(std::clamp(std::floor(value + 0.5), -2147483647.0, 2147483647.0));
}

int32_t saturated(int64_t value)
{
    return int32_t(std::clamp<int64_t>(value, -INT32_MAX, INT32_MAX));
}

TNxPoint between(TNxPoint a, TNxPoint b, double t)
{
    return {nearest(a.x + t * (double(b.x) - a.x)), nearest(a.y + t * (double(b.y) - a.y))};
}

// Of the outline alone. A single anchor counts with its control point.
TNxRect outline_extent(const shape& object)
{
    TNxRect extent;
    extent.SetInvalid();
    if (object.points.size() == 1) {
        extent.UnionPt(object.points.front().anchor);
        extent.UnionPt(object.points.front().c1);
        return extent;
    }
    for (int i = 0; i < segment_count(object); ++i)
        for (const CurveVertex& vertex : flatten_segment(outline_segment(object, i), bounds_tolerance))
            extent.UnionPt(vertex.point);
    return extent;
}

PlanePoint direction_between(TNxPoint from, TNxPoint to)
{
    const PlanePoint way = plane_point(to) - plane_point(from);
    const double length = way.Length();
    return length > 0 ? PlanePoint{way.x / length, way.y / length} : way;
}

PlanePoint direction_at_end(const CurveSegment& segment)
{
    for (const TNxPoint from : {segment.c2, segment.c1, segment.start})
        if (const PlanePoint found = direction_between(from, segment.end); found != PlanePoint{})
            return found;
    return {};
}

PlanePoint direction_at_start(const CurveSegment& segment)
{
    for (const TNxPoint to : {segment.c1, segment.c2, segment.end})
        if (const PlanePoint found = direction_between(segment.start, to); found != PlanePoint{})
            return found;
    return {};
}

// Where the stroke's corners reach further out than half its width.
void add_miter_tips(const shape& object, const shape& style, TNxRect& extent)
{
    for (int i = 0; i < int(object.points.size()); ++i) {
        const int before = preceding_point(object, i);
        if (before < 0 || following_point(object, i) < 0)
            continue;
        const PlanePoint in = direction_at_end(outline_segment(object, before));
        const PlanePoint out = direction_at_start(outline_segment(object, i));
        const double half = std::sqrt(std::max(0.0, (1 + dot(in, out)) / 2));
        const PlanePoint outward = in - out;
        if (half < 1e-6 || outward.Length() < 1e-9 || std::lround(65536 / half) > style.miter_limit)
            continue;
        const double reach = style.stroke_width / 2.0 / half / outward.Length();
        const TNxPoint anchor = object.points[size_t(i)].anchor;
        extent.UnionPt({nearest(anchor.x + outward.x * reach), nearest(anchor.y + outward.y * reach)});
    }
}

Fixed stroke_margin(const shape& object)
{
    constexpr int cap_bits = 0xF;
    const bool square = object.IsOpen() && (object.cap_and_join & cap_bits) == int(ShapeCap::Square);
    return object.stroke_width / 2 + (square ? object.stroke_width / 4 : 0);
}

void widen_for_stroke(const shape& object, TNxRect& extent)
{
    const int64_t margin = stroke_margin(object);
    extent = {saturated(extent.left - margin), saturated(extent.top - margin), saturated(extent.right + margin),
              saturated(extent.bottom + margin)};
    if (object.cap_and_join >> 4 == int(ShapeJoin::Miter))
        for_each_outline(object, [&](const shape& outline) { add_miter_tips(outline, object, extent); });
}

// With the holes, which may reach outside.
TNxRect set_extents(shape& object)
{
    TNxRect extent = outline_extent(object);
    for (shape& child : list_members<shape>(object.children))
        extent.Union(set_extents(child));
    object.extent = extent.Invalid() ? TNxRect::kEmpty : extent;
    return extent;
}

Rect touched_pixels(const TNxRect& extent)
{
    const auto up = [](Fixed value) { return to_short(int((int64_t(value) + 0xFFFF) >> 16)); };
    return {to_short(extent.top >> 16), to_short(extent.left >> 16), up(extent.bottom), up(extent.right)};
}

} // namespace

int segment_count(const shape& object)
{
    return std::max(0, int(object.points.size()) - int(object.IsOpen()));
}

CurveSegment outline_segment(const shape& object, int index)
{
    const ShapePoint& from = object.points[size_t(index)];
    const ShapePoint& to = object.points[size_t(index + 1) % object.points.size()];
    return {from.anchor, from.c1, from.c2, to.anchor};
}

int following_point(const shape& object, int index)
{
    if (index + 1 < int(object.points.size()))
        return index + 1;
    return object.IsOpen() ? -1 : 0;
}

int preceding_point(const shape& object, int index)
{
    if (index > 0)
        return index - 1;
    return object.IsOpen() ? -1 : int(object.points.size()) - 1;
}

bool holds_only_shapes(const cruiser& object)
{
    if (object.type != CruiserType::Group)
        return object.type == CruiserType::Shape;
    const list_members<const cruiser> members(static_cast<const cruiser_group&>(object).members);
    return members.begin() != members.end() && std::ranges::all_of(members, holds_only_shapes);
}

void for_each_shape_in(cruiser_group& holder, const std::function<void(shape&)>& visit)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (member.type == CruiserType::Shape)
            visit(static_cast<shape&>(member));
        else if (is_container(member))
            for_each_shape_in(static_cast<cruiser_group&>(member), visit);
    }
}

TNxRect shape_extent_without_stroke(const shape& object)
{
    TNxRect extent;
    extent.SetInvalid();
    for_each_outline(object, [&](const shape& outline) { extent.Union(outline_extent(outline)); });
    return extent.Invalid() ? TNxRect::kEmpty : extent;
}

void shape_compute_bounds(shape& object)
{
    set_extents(object);
    if (object.flags & shape_flag::stroked && !object.points.empty())
        widen_for_stroke(object, object.extent);
    object.bounds = touched_pixels(object.extent);
    object.origin_h = object.bounds.left;
    object.origin_v = object.bounds.top;
}

void refresh_shape(shape& object)
{
    release_cruiser(std::exchange(object.rendered, nullptr));
    release_cruiser(std::exchange(object.rendered_stroke, nullptr));
    object.masked_copy_stale = true;
    shape_compute_bounds(object);
    forget_thumbnails(&object);
}

TNxRect shape_control_bounds(const shape& object)
{
    TNxRect bounds;
    bounds.SetInvalid();
    for_each_outline(object, [&](const shape& outline) {
        for (int i = 0; i < int(outline.points.size()); ++i) {
            bounds.UnionPt(outline.points[size_t(i)].anchor);
            for_each_control_point_at(outline, i,
                                      [&](TNxPoint control, const ShapePoint&) { bounds.UnionPt(control); });
        }
    });
    return bounds;
}

bool is_clockwise(const shape& object)
{
    constexpr Fixed coarse = 0x40000;
    double area = 0;
    for (int i = 0; i < segment_count(object); ++i) {
        const std::vector<CurveVertex> line = flatten_segment(outline_segment(object, i), coarse);
        const double top = object.points.front().anchor.y;
        for (size_t k = 1; k < line.size(); ++k) {
            const TNxPoint a = line[k - 1].point, b = line[k].point;
            area += (double(b.x) - a.x) * (double(a.y) + b.y - 2 * top);
        }
    }
    return area <= 0;
}

void reverse_shape(shape& object)
{
    std::vector<ShapePoint>& points = object.points;
    if (points.size() < 2)
        return;
    const std::vector<ShapePoint> old = points;
    const size_t count = old.size();
    for (size_t i = 0; i < count; ++i) {
        points[i] = old[count - 1 - i];
        const ShapePoint& passed = old[(2 * count - 2 - i) % count]; // its segment is now that of i
        points[i].c1 = passed.c2;
        points[i].c2 = passed.c1;
        points[i].flags &= ~point_flag::segment_selected;
        points[i].flags |= passed.flags & point_flag::segment_selected;
    }
    if (!object.IsOpen())
        return;
    ShapePoint& last = points.back(); // its control points belong to no segment: the next one will go straight on
    last.c1 = last.c2 = reflected_point(points[count - 2].c2, last.anchor);
}

void shape_set_winding(shape& object, bool clockwise)
{
    if (object.IsOpen())
        return;
    if (is_clockwise(object) != clockwise)
        reverse_shape(object);
    for (shape& child : list_members<shape>(object.children))
        shape_set_winding(child, !clockwise);
}

void change_shape_points(shape& object, const ShapePointChange& change)
{
    for_each_outline(object, [&](shape& outline) {
        for (ShapePoint& point : outline.points) {
            point.anchor = change(point.anchor);
            point.c1 = change(point.c1);
            point.c2 = change(point.c2);
        }
    });
    refresh_shape(object);
}

void shape_offset(shape& object, Fixed dh, Fixed dv)
{
    change_shape_points(object, [=](TNxPoint point) { return moved_point(point, {dh, dv}); });
}

bool split_segment(shape& object, int index, Fixed t)
{
    if (object.points.size() >= shape::most_points)
        return false;
    const CurveSegment whole_segment = outline_segment(object, index);
    const double at = double(t) / whole;
    ShapePoint& before = object.points[size_t(index)];
    ShapePoint made;
    if (whole_segment.IsStraight()) {
        made.anchor = between(whole_segment.start, whole_segment.end, at);
        before.c2 = between(whole_segment.start, made.anchor, 0.5);
        made.c1 = between(made.anchor, whole_segment.end, 0.5);
        made.c2 = whole_segment.end;
    } else {
        const TNxPoint l1 = between(whole_segment.start, whole_segment.c1, at);
        const TNxPoint inner = between(whole_segment.c1, whole_segment.c2, at);
        const TNxPoint r2 = between(whole_segment.c2, whole_segment.end, at);
        before.c1 = l1;
        before.c2 = between(l1, inner, at);
        made.c1 = between(inner, r2, at);
        made.c2 = r2;
        made.anchor = between(before.c2, made.c1, at);
    }
    object.points.insert(object.points.begin() + index + 1, made);
    return true;
}

void align_end(shape& outline, int anchor)
{
    const int before = preceding_point(outline, anchor);
    if (following_point(outline, anchor) < 0 && before >= 0)
        outline.points[size_t(anchor)].c1 =
            reflected_point(outline.points[size_t(before)].c2, outline.points[size_t(anchor)].anchor);
}

void open_path(shape& object)
{
    object.flags |= shape_flag::open_path;
}

void close_path(shape& object)
{
    object.flags &= ~shape_flag::open_path;
    if (object.points.empty())
        return;
    ShapePoint& last = object.points.back();
    last.c1 = last.anchor;
    last.c2 = object.points.front().anchor;
}

shape* shape_clone(const shape& original)
{
    auto* const copy = new shape;
    copy->depth = original.depth;
    copy->selected = original.selected;
    copy->open = original.open;
    copy->flags = original.flags & ~(cruiser_flag::clone_source | cruiser_flag::prints_as_pixels);
    copy->name = original.name;
    copy->link_url = original.link_url;
    copy->carried_value = original.carried_value;
    copy->origin_h = original.origin_h;
    copy->origin_v = original.origin_v;
    copy->bounds = original.bounds;
    copy->render_mode = original.render_mode;
    copy->cap_and_join = original.cap_and_join;
    copy->spare = original.spare;
    copy->fill_color = original.fill_color;
    copy->stroke_color = original.stroke_color;
    copy->stroke_width = original.stroke_width;
    copy->miter_limit = original.miter_limit;
    copy->flatness = original.flatness;
    copy->points = original.points;
    copy->extent = original.extent;
    copy->fill_opacity = original.fill_opacity;
    copy->stroke_opacity = original.stroke_opacity;
    for (const shape& child : list_members<shape>(original.children))
        list_append(&copy->children, shape_clone(child));
    return copy;
}

TNxPoint reflected_point(TNxPoint point, TNxPoint centre)
{
    return {saturated(2 * int64_t(centre.x) - point.x), saturated(2 * int64_t(centre.y) - point.y)};
}

TNxPoint moved_point(TNxPoint point, TNxPoint delta)
{
    return {saturated(int64_t(point.x) + delta.x), saturated(int64_t(point.y) + delta.y)};
}

TNxPoint delta_between(TNxPoint from, TNxPoint to)
{
    return moved_point(to, {-from.x, -from.y});
}
