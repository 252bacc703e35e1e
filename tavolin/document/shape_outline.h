#pragma once

#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/shape.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <functional>

struct cruiser_group;

// The geometry of shapes. Coordinates are 16.16 pixels of the document. What changes an outline leaves the bounds to
// the caller, unless it says otherwise.

// Segments have the number of the anchor that they leave. An open path has one less than anchors.
int segment_count(const shape& object);
CurveSegment outline_segment(const shape& object, int index);
int following_point(const shape& object, int index); // -1: none
int preceding_point(const shape& object, int index);

// The shape itself, its holes, and what is in them.
template <class Shape, class Visit>
void for_each_outline(Shape& object, const Visit& visit)
{
    visit(object);
    for (Shape& child : list_members<Shape>(object.children))
        for_each_outline(child, visit);
}

// The control points that are shown beside an anchor, each with the point whose segment it belongs to.
template <class Shape, class Visit>
void for_each_control_point_at(Shape& outline, int anchor, const Visit& visit)
{
    auto& point = outline.points[size_t(anchor)];
    if (const int before = preceding_point(outline, anchor); before >= 0)
        visit(outline.points[size_t(before)].c2, outline.points[size_t(before)]);
    visit(point.c1, point); // also behind the end of an open path, where the pen pulls it out
}

bool holds_only_shapes(const cruiser& object); // a shape, or a group of them

// Also those in groups, from the bottom up. The visitor may take the shape out of its list.
void for_each_shape_in(cruiser_group& holder, const std::function<void(shape&)>& visit);

TNxRect shape_control_bounds(const shape& object); // of all anchors and control points
TNxRect shape_extent_without_stroke(const shape& object);

bool is_clockwise(const shape& object); // on the screen
void reverse_shape(shape& object);      // the same path from its other end

// Lets a closed path run that way, and its holes the other way.
void shape_set_winding(shape& object, bool clockwise);

// Every anchor and control point, those of holes too; and the bounds.
using ShapePointChange = std::function<TNxPoint(TNxPoint)>;
void change_shape_points(shape& object, const ShapePointChange& change);
void shape_offset(shape& object, Fixed dh, Fixed dv);

// Puts an anchor on a segment, at 0 < t < 1.0, which leaves the curve as it is. False: there are too many.
bool split_segment(shape& object, int index, Fixed t);

// The control point behind the end of an open path goes straight on; nothing for other anchors.
void align_end(shape& outline, int anchor);

void open_path(shape& object);
void close_path(shape& object); // with a straight line, unless both ends meet

shape* shape_clone(const shape& original);

TNxPoint reflected_point(TNxPoint point, TNxPoint centre);
TNxPoint moved_point(TNxPoint point, TNxPoint delta);
TNxPoint delta_between(TNxPoint from, TNxPoint to);
