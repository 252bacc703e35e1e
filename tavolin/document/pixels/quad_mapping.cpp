#include "tavolin/document/pixels/quad_mapping.h"

#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double same_length = 0.00001;

// The way back: from a share of the side as it is seen to one of the side itself, and how fast that changes.
struct Unseen {
    double share, slope;
};
Unseen unseen(double a, double b, double t)
{
    t = std::clamp(t, 0.0, 1.0);
    const double length = a + t * (b - a);
    if (std::abs(a - b) < same_length || length <= 0)
        return {t, 1};
    return {b * t / length, a * b / (length * length)};
}

} // namespace

double perspective_parameter(double a, double b, double t)
{
    const double length = b + t * (a - b);
    if (t <= 0 || t >= 1 || std::abs(a - b) < same_length || length <= 0)
        return t;
    return std::clamp(a * t / length, 0.0, 1.0);
}

QuadMapping::Side::Side(quad_point start, quad_point end) : from(start), length(quad_point_distance(start, end))
{
    if (length > 0)
        direction = 1 / length * (end - start);
}

// From the line through it; a side without length is a point.
double QuadMapping::Side::Distance(quad_point point) const
{
    return length > 0 ? std::abs(cross(direction, point - from)) : quad_point_distance(from, point);
}

QuadMapping::QuadMapping(const transform_quad& quad)
    : m_start{double(quad.start.left), double(quad.start.top)},
      m_width(rect_width(quad.start)),
      m_height(rect_height(quad.start)),
      m_top(quad.corners[0], quad.corners[1]),
      m_right(quad.corners[1], quad.corners[2]),
      m_bottom(quad.corners[3], quad.corners[2]),
      m_left(quad.corners[0], quad.corners[3]),
      m_across(quad.corners[1] - quad.corners[0]),
      m_down(quad.corners[3] - quad.corners[0]),
      m_twist(quad.corners[2] - quad.corners[3] - m_across),
      m_is_parallelogram(m_twist.Length() < same_length && cross(m_across, m_down) != 0),
      m_projection(m_is_parallelogram ? std::nullopt : ProjectionOf(quad)),
      m_inside(SourceAt({0, 0})),
      m_width_seen(m_left.length > 0 ? std::abs(cross(m_across, m_down)) / m_left.length : 0),
      m_height_seen(m_top.length > 0 ? std::abs(cross(m_across, m_down)) / m_top.length : 0)
{
}

// Of shares of the rectangle's sides.
std::optional<QuadMapping::Projection> QuadMapping::ProjectionOf(const transform_quad& quad)
{
    const auto& [p0, p1, p2, p3] = quad.corners;
    const quad_point twist = p0 - p1 + p2 - p3, right = p1 - p2, bottom = p3 - p2;
    const double area = cross(right, bottom);
    if (!quad.projected || area == 0)
        return {};
    const double g = cross(twist, bottom) / area, h = cross(right, twist) / area;
    const quad_point across = p1 - p0 + g * p1, down = p3 - p0 + h * p3;
    return Projection{across.x, down.x, p0.x, across.y, down.y, p0.y, g, h};
}

QuadMapping::Source QuadMapping::FindProjected(quad_point centre, double pixel_size) const
{
    const auto& [a, b, c, d, e, f, g, h] = *m_projection;
    const quad_point by_x = {e - h * f, g * f - d}, by_y = {h * c - b, a - g * c};
    const double depth_by_x = h * d - g * e, depth_by_y = g * b - h * a;
    const double depth = depth_by_x * centre.x + depth_by_y * centre.y + a * e - b * d;
    if (depth == 0)
        return {};
    const quad_point share = 1 / depth * (centre.x * by_x + centre.y * by_y + quad_point{b * f - c * e, c * d - a * f});
    Source source;
    source.coverage = Coverage(centre, share, pixel_size);
    if (source.coverage == 0)
        return {};
    const auto in_source = [this](quad_point of_sides) {
        return quad_point{m_width * of_sides.x, m_height * of_sides.y};
    };
    source.place = in_source({std::clamp(share.x, 0.0, 1.0), std::clamp(share.y, 0.0, 1.0)});
    source.across = in_source(1 / depth * (by_x - depth_by_x * share));
    source.down = in_source(1 / depth * (by_y - depth_by_y * share));
    return source;
}

quad_point QuadMapping::Map(quad_point place) const
{
    if (m_projection) {
        const auto& [a, b, c, d, e, f, g, h] = *m_projection;
        const double u = (place.x - m_start.x) / m_width, v = (place.y - m_start.y) / m_height;
        return 1 / (g * u + h * v + 1) * quad_point{a * u + b * v + c, d * u + e * v + f};
    }
    const double across = perspective_parameter(m_left.length, m_right.length, (place.x - m_start.x) / m_width);
    const double down = perspective_parameter(m_top.length, m_bottom.length, (place.y - m_start.y) / m_height);
    return m_top.from + across * m_across + down * m_down + across * down * m_twist;
}

namespace
{

// By one side, that far from a pixel's centre.
double covered_beyond(double distance)
{
    return std::clamp(0.5 + distance, 0.0, 1.0);
}

float rounded_coverage(double coverage)
{
    constexpr double rounding = 0.002;
    return coverage < rounding ? 0.0f : coverage > 1 - rounding ? 1.0f : float(coverage);
}

} // namespace

float QuadMapping::Coverage(quad_point point, quad_point share, double pixel_size) const
{
    double coverage = 1;
    const auto limit = [&](const Side& side, bool is_inside) {
        const double distance = side.Distance(point) / pixel_size;
        coverage *= covered_beyond(is_inside ? distance : -distance);
    };
    limit(m_left, share.x >= 0);
    limit(m_right, share.x <= 1);
    limit(m_top, share.y >= 0);
    limit(m_bottom, share.y <= 1);
    return rounded_coverage(coverage);
}

QuadMapping::Source QuadMapping::FindInParallelogram(quad_point from_corner, double pixel_size) const
{
    const double area = cross(m_across, m_down);
    const double x = cross(from_corner, m_down) / area, y = cross(m_across, from_corner) / area;
    const double width = m_width_seen / pixel_size, height = m_height_seen / pixel_size;
    Source source = m_inside;
    source.place = {m_width * std::clamp(x, 0.0, 1.0), m_height * std::clamp(y, 0.0, 1.0)};
    source.coverage = rounded_coverage(covered_beyond(x * width) * covered_beyond((1 - x) * width) *
                                       covered_beyond(y * height) * covered_beyond((1 - y) * height));
    return source;
}

// Where the corners of an area lie between the sides of a parallelogram.
std::array<quad_point, 4> QuadMapping::SharesOfCorners(const Rect& area, double margin) const
{
    const double left = area.left - margin, top = area.top - margin;
    const double right = area.right + margin, bottom = area.bottom + margin;
    std::array<quad_point, 4> shares = {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    const double size = cross(m_across, m_down);
    for (quad_point& corner : shares) {
        const quad_point place = corner - m_top.from;
        corner = {cross(place, m_down) / size, cross(m_across, place) / size};
    }
    return shares;
}

std::optional<QuadMapping::Source> QuadMapping::FindInside(const Rect& area, double pixel_size, double margin) const
{
    const auto lies_between = [](quad_point share) {
        return share.x >= 0 && share.x <= 1 && share.y >= 0 && share.y <= 1;
    };
    if (!m_is_parallelogram || !std::ranges::all_of(SharesOfCorners(area, margin), lies_between))
        return {};
    const double half = pixel_size / 2;
    return FindInParallelogram(quad_point{area.left + half, area.top + half} - m_top.from, pixel_size);
}

bool QuadMapping::Misses(const Rect& area, double pixel_size) const
{
    if (!m_is_parallelogram)
        return false;
    const std::array<quad_point, 4> shares = SharesOfCorners(area, pixel_size);
    const auto all = [&shares](auto&& is_beyond) { return std::ranges::all_of(shares, is_beyond); };
    return all([](quad_point share) { return share.x < 0; }) || all([](quad_point share) { return share.x > 1; }) ||
           all([](quad_point share) { return share.y < 0; }) || all([](quad_point share) { return share.y > 1; });
}

QuadMapping::Source QuadMapping::SourceAt(quad_point share) const
{
    const Unseen x = unseen(m_left.length, m_right.length, share.x);
    const Unseen y = unseen(m_top.length, m_bottom.length, share.y);
    Source source;
    source.place = {m_width * x.share, m_height * y.share};
    const quad_point along_x = m_across + share.y * m_twist, along_y = m_down + share.x * m_twist;
    const double area = cross(along_x, along_y);
    if (area != 0) {
        const double width = m_width * x.slope / area, height = m_height * y.slope / area;
        source.across = {width * along_y.y, -height * along_x.y};
        source.down = {-width * along_y.x, height * along_x.x};
    }
    return source;
}

// A point lies at share x of the lines from left to right and at share y of those from top to bottom. That is a
// quadratic equation; where a quad folds over itself both of its solutions count, and the lower row covers the other.
QuadMapping::Source QuadMapping::Find(quad_point centre, double pixel_size) const
{
    const quad_point from_corner = centre - m_top.from;
    if (m_is_parallelogram)
        return FindInParallelogram(from_corner, pixel_size);
    if (m_projection)
        return FindProjected(centre, pixel_size);
    const double a = -cross(m_across, m_twist), b = cross(from_corner, m_twist) - cross(m_across, m_down),
                 c = cross(from_corner, m_down);
    const double discriminant = b * b - 4 * a * c;
    if (discriminant < 0)
        return {};
    const double q = -0.5 * (b + std::copysign(std::sqrt(discriminant), b));
    const auto is_near = [](double share) { return share > -1 && share < 2; }; // also false for what is no number
    Source found;
    double lowest = -1;
    for (const double x : {c / q, q / a}) {
        if (!is_near(x))
            continue;
        const quad_point line = m_down + x * m_twist;
        const double y = dot(from_corner - x * m_across, line) / dot(line, line);
        const float coverage = is_near(y) ? Coverage(centre, {x, y}, pixel_size) : 0;
        if (coverage > 0 && y > lowest) {
            found = SourceAt({x, y});
            found.coverage = coverage;
            lowest = y;
        }
    }
    return found;
}
