#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <optional>

struct canvas;
struct cruiser_group;
struct shape;

// What of a document's shapes lies at a point, in 16.16 pixels of the document.

bool point_in_shape_fill(TNxPoint point, const shape& object); // not in a hole
bool point_on_shape_stroke(TNxPoint point, const shape& object);
bool shape_outline_hit(TNxPoint point, const shape& object); // as near as the preferences tell

Fixed point_shape_distance(TNxPoint point, const shape& object, Fixed tolerance); // without holes

// In both directions less than a few pixels of the screen.
bool point_near_point(const canvas& document, TNxPoint p, TNxPoint q, int screen_pixels = 5);

// --- Below the pointer. Hidden and locked shapes are passed over.

enum class PointPart { Anchor = 1, FirstControl = 2, SecondControl = 3 }; // of a point and the segment that leaves it

struct PointHit {
    shape* layer = nullptr;
    shape* outline = nullptr; // the layer itself, or a hole in it
    int index = 0;
    PointPart part = PointPart::Anchor;
};
std::optional<PointHit> picture_find_anchor_at(canvas& document, TNxPoint point);
std::optional<PointHit> find_point_hit(canvas& document, TNxPoint point); // also control points that are shown

struct SegmentHit {
    shape* layer = nullptr;
    shape* outline = nullptr;
    int index = 0;
    Fixed t = 0; // the place on the segment
    TNxPoint place = {};
};
std::optional<SegmentHit> find_segment_hit(canvas& document, TNxPoint point);

shape* find_filled_shape_at(canvas& document, TNxPoint point); // the topmost

bool can_be_hit(const shape& object);
