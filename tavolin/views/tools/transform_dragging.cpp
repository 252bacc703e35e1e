#include "tavolin/views/tools/transform_dragging.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Tools
{

namespace
{

constexpr double degree = std::numbers::pi / 180;

// Places are references into the quad that changes, in the order in which the drag means them.
struct GrabbedCorners {
    quad_point& grabbed; // of a side its first corner
    quad_point& second;  // the corner before the grabbed one; of a side its other corner
    quad_point& third;
    quad_point& fourth; // opposite the grabbed corner; of a side next to its first one
};

GrabbedCorners corners_of(transform_quad& quad, const TransformDrag& drag)
{
    const auto corner = [&](int ahead) -> quad_point& { return quad.corners[size_t(drag.index + ahead) % 4]; };
    if (drag.grip == TransformDrag::Grip::Corner)
        return {corner(0), corner(3), corner(1), corner(2)};
    return {corner(0), corner(1), corner(2), corner(3)};
}

quad_point scaled_about(quad_point point, quad_point origin, double x, double y)
{
    return {origin.x + x * (point.x - origin.x), origin.y + y * (point.y - origin.y)};
}

double snapped(double angle, double step)
{
    return std::copysign(std::floor(std::abs(angle) / step + 0.5) * step, angle);
}

double distance_to_line(quad_point a, quad_point b, quad_point p)
{
    return quad_point_distance(p, quad_point_project_on_line(a, b, p));
}

bool move(transform_quad& quad, const TransformDrag& drag)
{
    quad_point by = drag.now - drag.start;
    if (drag.constrained) {
        const double length = by.Length(), angle = snapped(std::atan2(by.y, by.x), 45 * degree);
        by = {length * std::cos(angle), length * std::sin(angle)};
    }
    for (quad_point& corner : quad.corners)
        corner = corner + by;
    quad.centre = quad.centre + by;
    return true;
}

bool rotate(transform_quad& quad, const TransformDrag& drag)
{
    if (drag.grip != TransformDrag::Grip::Corner)
        return false;
    double angle = quad_point_angle_to(quad.centre, drag.now) - quad_point_angle_to(quad.centre, drag.start);
    if (drag.constrained)
        angle = snapped(angle, 15 * degree);
    quad = rotated_quad(quad, angle);
    return true;
}

bool skew(transform_quad& quad, const TransformDrag& drag)
{
    if (drag.grip != TransformDrag::Grip::Side)
        return false;
    const auto [first, second, third, fourth] = corners_of(quad, drag);
    quad_point by = drag.now - drag.start;
    if (drag.constrained)
        by =
            quad_point_project_on_line(first, second, drag.now) - quad_point_project_on_line(first, second, drag.start);
    if (!drag.mirrored) { // the centre stays
        const double near = distance_to_line(first, second, quad.centre);
        const double ratio = near > 0 ? distance_to_line(third, fourth, quad.centre) / near : 1;
        third = third - ratio * by;
        fourth = fourth - ratio * by;
    }
    first = first + by;
    second = second + by;
    return true;
}

// How the grabbed corner's offset from the centre changes. Constrained, it follows the pointer in one direction only.
AxisRatios corner_ratios(const transform_quad& quad, const TransformDrag& drag)
{
    AxisRatios ratios = axis_ratios_about(quad.centre, drag.start, drag.now);
    if (drag.constrained)
        (std::abs(ratios.x) <= std::abs(ratios.y) ? ratios.x : ratios.y) = 1;
    return ratios;
}

bool distort(transform_quad& quad, const TransformDrag& drag)
{
    if (drag.grip != TransformDrag::Grip::Corner)
        return false;
    const auto [x, y, length] = corner_ratios(quad, drag);
    const GrabbedCorners corners = corners_of(quad, drag);
    corners.grabbed = drag.constrained ? scaled_about(corners.grabbed, quad.centre, x, y) : drag.now;
    if (drag.mirrored)
        corners.fourth = scaled_about(corners.fourth, quad.centre, x, y);
    return true;
}

bool distort_in_perspective(transform_quad& quad, const TransformDrag& drag)
{
    if (drag.grip != TransformDrag::Grip::Corner)
        return false;
    const auto [x, y, length] = corner_ratios(quad, drag);
    const GrabbedCorners corners = corners_of(quad, drag);
    corners.grabbed = scaled_about(corners.grabbed, quad.centre, x, y);
    corners.second = scaled_about(corners.second, quad.centre, x, y);
    return true;
}

bool scale_about_origin(transform_quad& quad, const TransformDrag& drag)
{
    const quad_point origin = drag.mirrored ? quad.centre : corners_of(quad, drag).fourth;
    auto [x, y, length] = axis_ratios_about(origin, drag.start, drag.now);
    if (drag.constrained)
        x = y = length;
    for (quad_point& corner : quad.corners)
        corner = scaled_about(corner, origin, x, y);
    return true;
}

// The grabbed side slides along its neighbours.
bool scale_by_side(transform_quad& quad, const TransformDrag& drag)
{
    const auto [first, second, third, fourth] = corners_of(quad, drag);
    const quad_point opposite = quad_point_lerp(third, fourth, 0.5);
    const transform_quad before = quad;
    first = quad_point_project_on_line(first, fourth, drag.now);
    second = quad_point_project_on_line(second, third, drag.now);
    if (drag.mirrored) {
        const auto [x, y, length] = axis_ratios_about(quad.centre, drag.start, drag.now);
        const quad_point moved = scaled_about(opposite, quad.centre, x, y);
        const auto corner = [&](int ahead) { return before.corners[size_t(drag.index + ahead) % 4]; };
        third = quad_point_project_on_line(corner(2), corner(1), moved);
        fourth = quad_point_project_on_line(corner(3), corner(0), moved);
    }
    return true;
}

// Beyond a line through `origin`, measured along another: how much further one place lies than another.
double ratio_across(quad_point along, quad_point line, quad_point from, quad_point to)
{
    constexpr double least = 1e-6;
    const auto offset = [&](quad_point place) {
        const double area = along.x * line.y - along.y * line.x;
        return std::abs(area) < least ? 0 : (place.x * line.y - place.y * line.x) / area;
    };
    const double before = offset(from), after = offset(to);
    if (std::abs(before) < least)
        return 1;
    return std::abs(after) < least ? least / before : after / before;
}

// The corner follows the pointer, its neighbours the sides to the corner opposite, which stays.
bool scale_by_corner(transform_quad& quad, const TransformDrag& drag)
{
    const auto [grabbed, second, third, opposite] = corners_of(quad, drag);
    const quad_point from = grabbed - opposite, to = drag.now - opposite;
    const double along_second = ratio_across(second - opposite, third - opposite, from, to);
    const double along_third = ratio_across(third - opposite, second - opposite, from, to);
    second = opposite + along_second * (second - opposite);
    third = opposite + along_third * (third - opposite);
    grabbed = drag.now;
    return true;
}

bool scale(transform_quad& quad, const TransformDrag& drag)
{
    if (drag.grip == TransformDrag::Grip::Side)
        return scale_by_side(quad, drag);
    return drag.constrained || drag.mirrored ? scale_about_origin(quad, drag) : scale_by_corner(quad, drag);
}

// It snaps to the corners, the middles of the sides and the middle of all.
void place_centre(transform_quad& quad, quad_point place)
{
    transform_quad untouched = quad;
    quad_reset_centre(untouched);
    quad.centre = place;
    for (int i = 0; i < 4; ++i)
        for (const quad_point target : {untouched.centre, quad_side_midpoint(quad, i), quad.corners[size_t(i)]})
            if (quad_points_near(place, target))
                quad.centre = target;
    quad.centre_placed = true;
}

} // namespace

transform_quad rotated_quad(const transform_quad& before, double angle)
{
    transform_quad quad = before;
    for (quad_point& corner : quad.corners)
        corner = quad_point_turned(corner, before.centre, angle);
    quad_round_corners(quad);
    return quad;
}

transform_quad scaled_quad(const transform_quad& before, double x, double y)
{
    transform_quad quad = before;
    for (quad_point& corner : quad.corners)
        corner = scaled_about(corner, before.centre, x, y);
    quad_round_corners(quad);
    return quad;
}

std::optional<transform_quad> dragged_quad(const transform_quad& before, TransformMode mode, const TransformDrag& drag)
{
    transform_quad quad = before;
    if (drag.grip == TransformDrag::Grip::Centre) {
        place_centre(quad, drag.now);
        return quad;
    }
    using Handler = bool (*)(transform_quad&, const TransformDrag&);
    constexpr Handler handlers[] = {distort_in_perspective, distort, skew, rotate, scale, move};
    if (drag.grip == TransformDrag::Grip::None || !handlers[size_t(mode)](quad, drag))
        return {};
    quad_round_corners(quad);
    return quad;
}

} // namespace Tools
