#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/types.h"

#include <array>

struct canvas;

// A rectangle of a picture whose corners were pulled elsewhere, and what it takes to pull them. Places are in pixels
// of the picture.

using quad_point = PlanePoint;

quad_point quad_point_lerp(quad_point a, quad_point b, double t);
double quad_point_distance(quad_point a, quad_point b);
double quad_point_angle_to(quad_point from, quad_point to); // from 0 to 2 pi
bool quad_points_near(quad_point a, quad_point b);          // at most 4 apart, across and down
quad_point quad_point_project_on_line(quad_point a, quad_point b, quad_point p);
quad_point quad_point_turned(quad_point p, quad_point centre, double angle); // clockwise on the screen

// How much further from a centre one place is than another.
struct AxisRatios {
    double x = 1, y = 1; // 1 where the first place is level with the centre
    double length = 1;
};
AxisRatios axis_ratios_about(quad_point centre, quad_point from, quad_point to);

struct transform_quad {
    Rect start = {};                   // the rectangle that was pulled
    std::array<quad_point, 4> corners; // where its corners are, clockwise from the top left one
    quad_point centre;                 // of turning and scaling
    bool centre_placed = false;        // by the painter; else it follows the corners
    bool projected = false;            // like a plane that a camera sees

    friend bool operator==(const transform_quad&, const transform_quad&) = default;
};

transform_quad quad_init_from_rect(const Rect& rect);
void quad_reset_centre(transform_quad& quad); // the corners' average
void quad_round_corners(transform_quad& quad);
quad_point quad_side_midpoint(const transform_quad& quad, int side); // a side leads from its corner to the next
bool quad_contains_point(const transform_quad& quad, quad_point point);
Rect quad_bounds(const transform_quad& quad); // the pixels that it touches

// How another rectangle moves with that of a quad whose opposite sides are parallel.
transform_quad quad_of_rect(const transform_quad& quad, const Rect& rect);
bool has_parallel_sides(const transform_quad& quad);
bool has_upright_sides(const transform_quad& quad); // mirrored or turned by quarters at most

// Of all places, wherever they lie: scaled about the corner of the picture, and then moved.
transform_quad quad_of_places(double scale, quad_point by);

// In the document's window.
struct quad_handles {
    std::array<quad_point, 4> corners;
    std::array<quad_point, 4> sides; // their middles
    quad_point centre;
};
quad_handles quad_to_window(const transform_quad& quad, const canvas& document);
