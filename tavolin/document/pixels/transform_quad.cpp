#include "tavolin/document/pixels/transform_quad.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

double ratio(double to, double from)
{
    return from == 0 ? 1 : to / from;
}

} // namespace

quad_point quad_point_lerp(quad_point a, quad_point b, double t)
{
    return t * b + (1 - t) * a;
}

double quad_point_distance(quad_point a, quad_point b)
{
    return (b - a).Length();
}

double quad_point_angle_to(quad_point from, quad_point to)
{
    const double angle = std::atan2(to.y - from.y, to.x - from.x);
    return angle < 0 ? angle + 2 * std::numbers::pi : angle;
}

bool quad_points_near(quad_point a, quad_point b)
{
    constexpr double reach = 4;
    return std::abs(a.x - b.x) <= reach && std::abs(a.y - b.y) <= reach;
}

quad_point quad_point_project_on_line(quad_point a, quad_point b, quad_point p)
{
    const quad_point along = b - a, to = p - a;
    const double squared = dot(along, along);
    return squared == 0 ? p : a + dot(along, to) / squared * along;
}

quad_point quad_point_turned(quad_point p, quad_point centre, double angle)
{
    const quad_point arm = p - centre;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    return {centre.x + cosine * arm.x - sine * arm.y, centre.y + sine * arm.x + cosine * arm.y};
}

AxisRatios axis_ratios_about(quad_point centre, quad_point from, quad_point to)
{
    const quad_point before = from - centre, after = to - centre;
    return {ratio(after.x, before.x), ratio(after.y, before.y), ratio(after.Length(), before.Length())};
}

transform_quad quad_init_from_rect(const Rect& rect)
{
    transform_quad quad;
    quad.start = rect;
    const double left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
    quad.corners = {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    quad_reset_centre(quad);
    return quad;
}

void quad_reset_centre(transform_quad& quad)
{
    quad_point sum;
    for (const quad_point corner : quad.corners)
        sum = sum + corner;
    quad.centre = 0.25 * sum;
    quad.centre_placed = false;
}

// Further away than any picture reaches there is nothing to see.
void quad_round_corners(transform_quad& quad)
{
    constexpr double farthest = 32000;
    for (quad_point& corner : quad.corners)
        corner = {std::clamp(std::round(corner.x), -farthest, farthest),
                  std::clamp(std::round(corner.y), -farthest, farthest)};
    if (!quad.centre_placed)
        quad_reset_centre(quad);
}

quad_point quad_side_midpoint(const transform_quad& quad, int side)
{
    return quad_point_lerp(quad.corners[size_t(side)], quad.corners[size_t(side + 1) % 4], 0.5);
}

// By the number of sides to the right of the point.
bool quad_contains_point(const transform_quad& quad, quad_point point)
{
    bool inside = false;
    for (size_t i = 0; i < 4; ++i) {
        const quad_point a = quad.corners[i], b = quad.corners[(i + 1) % 4];
        if ((point.y > a.y) != (point.y > b.y) && point.x <= a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x))
            inside = !inside;
    }
    return inside;
}

Rect quad_bounds(const transform_quad& quad)
{
    const auto [left, right] = std::ranges::minmax(quad.corners, {}, &quad_point::x);
    const auto [top, bottom] = std::ranges::minmax(quad.corners, {}, &quad_point::y);
    constexpr double rounding = 1e-6;
    const auto first = [](double place) { return to_short(int(std::floor(place + rounding))); };
    const auto end = [](double place) { return to_short(int(std::ceil(place - rounding))); };
    return {first(top.y), first(left.x), end(bottom.y), end(right.x)};
}

quad_handles quad_to_window(const transform_quad& quad, const canvas& document)
{
    const auto in_window = [&document](quad_point point) {
        return in_pixels(document.PictureFixedToWindowFixed({to_fixed(point.x), to_fixed(point.y)}));
    };
    quad_handles handles;
    for (int i = 0; i < 4; ++i) {
        handles.corners[size_t(i)] = in_window(quad.corners[size_t(i)]);
        handles.sides[size_t(i)] = in_window(quad_side_midpoint(quad, i));
    }
    handles.centre = in_window(quad.centre);
    return handles;
}

bool has_parallel_sides(const transform_quad& quad)
{
    const quad_point twist = quad.corners[0] + quad.corners[2] - quad.corners[1] - quad.corners[3];
    return twist.Length() < 0.001;
}

transform_quad quad_of_rect(const transform_quad& quad, const Rect& rect)
{
    const quad_point corner = quad.corners[0];
    const quad_point across = 1.0 / rect_width(quad.start) * (quad.corners[1] - corner);
    const quad_point down = 1.0 / rect_height(quad.start) * (quad.corners[3] - corner);
    transform_quad moved = quad_init_from_rect(rect);
    for (quad_point& place : moved.corners)
        place = corner + (place.x - quad.start.left) * across + (place.y - quad.start.top) * down;
    return moved;
}

bool has_upright_sides(const transform_quad& quad)
{
    const quad_point side = quad.corners[3] - quad.corners[0];
    return std::min(std::abs(side.x), std::abs(side.y)) < 0.001;
}

transform_quad quad_of_places(double scale, quad_point by)
{
    transform_quad quad = quad_init_from_rect({0, 0, 1, 1});
    for (quad_point& corner : quad.corners)
        corner = scale * corner + by;
    return quad;
}
