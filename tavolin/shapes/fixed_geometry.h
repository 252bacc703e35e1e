#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>

// Points, rectangles and affine maps of outlines, in 16.16 pixels. Results are rounded to the nearest unit.

// x' = a x + c y + tx, y' = b x + d y + ty.
struct fixed_transform {
    Fixed a = 0x10000, b = 0, c = 0, d = 0x10000;
    Fixed tx = 0, ty = 0;
};

TNxPoint transform_point(const fixed_transform& transform, TNxPoint point);

// The bounds of the four corners; a rectangle that is inside out stays as it is.
void transform_rect_bounds(const fixed_transform& transform, TNxRect& rect);

TNxPoint point_scale(TNxPoint point, Fixed scale);
Fixed point_length(TNxPoint point);
Fixed point_cross(TNxPoint p, TNxPoint q);
void point_normalize(TNxPoint& point); // to a length of 1; (0, 0) stays

// All pixels that a rectangle touches.
TNxRect fixed_rect_to_pixels(const TNxRect& rect);
void rect_scale_about_center(TNxRect& rect, Fixed scale); // one that is inside out stays
Rect rect_to_short_rect(const TNxRect& rect);             // the low 16 bits of each side
