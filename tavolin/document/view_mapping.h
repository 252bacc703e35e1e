#pragma once

#include "tavolin/document/pixels/fixed_affine_map.h"

#include <array>

// How a view that is zoomed, scrolled and turned shows its picture: a pair of maps that invert each other.
//
// Points are 16.16, x first; toolbox points and rectangles are whole pixels, and a 16.16 result becomes one by
// (value + 15) >> 16.
struct view_mapping {
    FixedAffineMap window_to_picture;
    FixedAffineMap picture_to_window;
};

struct view_matrix {
    Fixed m0 = 0x10000, m1 = 0, m2 = 0, m3 = 0x10000;
};

using view_corners = std::array<TNxPoint, 4>; // left top, right top, left bottom, right bottom

// `picture_centre` is shown at `window_centre`; the matrix turns, `zoom` scales.
void set_view_mapping(view_mapping& mapping, TNxPoint picture_centre, TNxPoint window_centre, Fixed zoom,
                      const view_matrix& matrix);

TNxPoint view_picture_fixed_to_window_fixed(const view_mapping& mapping, TNxPoint point);
TNxPoint view_picture_vector_to_window(const view_mapping& mapping, TNxPoint vector);
TNxPoint view_picture_point_to_window_fixed(const view_mapping& mapping, Point point);
Point view_picture_fixed_to_window_point(const view_mapping& mapping, TNxPoint point);
Point view_picture_point_to_window_point(const view_mapping& mapping, Point point);
view_corners view_picture_rect_to_window_corners(const view_mapping& mapping, const Rect& rect);
Rect view_picture_rect_to_window_rect(const view_mapping& mapping, const Rect& rect); // encloses it

TNxPoint view_window_fixed_to_picture_fixed(const view_mapping& mapping, TNxPoint point);
TNxPoint view_window_vector_to_picture(const view_mapping& mapping, TNxPoint vector);
TNxPoint view_window_point_to_picture_fixed(const view_mapping& mapping, Point point);
Point view_window_point_to_picture_point(const view_mapping& mapping, Point point);
view_corners view_window_rect_to_picture_corners(const view_mapping& mapping, const Rect& rect);
// All pixels of a picture that the rectangle may show. Positions are rounded, so there may be one more row and column.
Rect view_shown_part(const view_mapping& mapping, const Rect& window_rect, const Rect& picture);
Rect view_window_rect_to_picture_rect(const view_mapping& mapping, const Rect& rect);

Rect picture_quad_bounds(const view_corners& corners);
TNxRect quad_bounds_fixed(const view_corners& corners); // 16.16
