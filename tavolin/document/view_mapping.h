#pragma once

#include "tavolin/document/pixels/fixed_affine_map.h"

#include <array>

// How a view that is zoomed, scrolled and turned shows its picture: a pair of maps that invert each other.
//
// Points are 16.16, x first; toolbox points and rectangles are whole pixels, and a 16.16 result becomes one by
// (value + 15) >> 16.
struct ViewMapping {
    FixedAffineMap window_to_picture;
    FixedAffineMap picture_to_window;
};

struct ViewMatrix {
    Fixed m0 = 0x10000, m1 = 0, m2 = 0, m3 = 0x10000;
};

using ViewCorners = std::array<TNxPoint, 4>; // left top, right top, left bottom, right bottom

// `picture_centre` is shown at `window_centre`; the matrix turns, `zoom` scales.
void set_view_mapping(ViewMapping& mapping, TNxPoint picture_centre, TNxPoint window_centre, Fixed zoom,
                      const ViewMatrix& matrix);

TNxPoint view_picture_fixed_to_window_fixed(const ViewMapping& mapping, TNxPoint point);
TNxPoint view_picture_vector_to_window(const ViewMapping& mapping, TNxPoint vector);
TNxPoint view_picture_point_to_window_fixed(const ViewMapping& mapping, Point point);
Point view_picture_fixed_to_window_point(const ViewMapping& mapping, TNxPoint point);
Point view_picture_point_to_window_point(const ViewMapping& mapping, Point point);
ViewCorners view_picture_rect_to_window_corners(const ViewMapping& mapping, const Rect& rect);
Rect view_picture_rect_to_window_rect(const ViewMapping& mapping, const Rect& rect); // encloses it

TNxPoint view_window_fixed_to_picture_fixed(const ViewMapping& mapping, TNxPoint point);
TNxPoint view_window_vector_to_picture(const ViewMapping& mapping, TNxPoint vector);
TNxPoint view_window_point_to_picture_fixed(const ViewMapping& mapping, Point point);
Point view_window_point_to_picture_point(const ViewMapping& mapping, Point point);
ViewCorners view_window_rect_to_picture_corners(const ViewMapping& mapping, const Rect& rect);
// All pixels of a picture that the rectangle may show. Positions are rounded, so there may be one more row and column.
Rect view_shown_part(const ViewMapping& mapping, const Rect& window_rect, const Rect& picture);
Rect view_window_rect_to_picture_rect(const ViewMapping& mapping, const Rect& rect);

Rect picture_quad_bounds(const ViewCorners& corners);
TNxRect quad_bounds_fixed(const ViewCorners& corners); // 16.16
