#include "bristlon/store/clone_map.h"

#include <cmath>

namespace bristlon
{

namespace
{

constexpr double nothing = 1e-7;

bool quad_clockwise(const Corners& corners)
{
    double area = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        area += cross(corners[i], corners[(i + 1) % corners.size()]);
    return area < 0;
}

} // namespace

PlanePoint AffineMap::operator()(PlanePoint point) const
{
    return {point.x * m[0] + point.y * m[2] + m[4], point.x * m[1] + point.y * m[3] + m[5]};
}

AffineMap AffineMap::FromPoints(const std::array<PlanePoint, 3>& from, const std::array<PlanePoint, 3>& to)
{
    const PlanePoint u = from[1] - from[0], v = from[2] - from[0];
    const PlanePoint p = to[1] - to[0], q = to[2] - to[0];
    const double area = cross(u, v);
    if (!(std::abs(area) > nothing))
        return {};
    const PlanePoint x = (1 / area) * (v.y * p - u.y * q);
    const PlanePoint y = (1 / area) * (u.x * q - v.x * p);
    const PlanePoint origin = to[0] - (from[0].x * x + from[0].y * y);
    return {{x.x, x.y, y.x, y.y, origin.x, origin.y}};
}

BilinearPatch::BilinearPatch(const Corners& corners) : m_clockwise(quad_clockwise(corners))
{
    const auto& [p0, p1, p2, p3] = corners;
    m_a = {p0.x, p1.x - p0.x, p3.x - p0.x, p2.x - p3.x - p1.x + p0.x};
    m_b = {p0.y, p1.y - p0.y, p3.y - p0.y, p2.y - p3.y - p1.y + p0.y};
}

PlanePoint BilinearPatch::At(PlanePoint unit) const
{
    const auto& [u, v] = unit;
    return {m_a[0] + m_a[1] * u + m_a[2] * v + m_a[3] * u * v, m_b[0] + m_b[1] * u + m_b[2] * v + m_b[3] * u * v};
}

PlanePoint BilinearPatch::Unit(PlanePoint point) const
{
    const double x = point.x - m_a[0], y = m_b[0] - point.y;
    const double square = m_a[3] * m_b[2] - m_b[3] * m_a[2];
    const double linear = x * m_b[3] + y * m_a[3] + m_b[2] * m_a[1] - m_a[2] * m_b[1];
    const double constant = x * m_b[1] + y * m_a[1];
    double v;
    if (std::abs(square) > nothing) {
        const double root = std::sqrt(std::abs(linear * linear - 4 * square * constant));
        v = ((m_clockwise ? -root : root) - linear) / (2 * square);
    } else if (std::abs(linear) > nothing) {
        v = -constant / linear;
    } else {
        return point;
    }
    // Where the patch does not widen along x, the other coordinate tells.
    const double across = m_a[1] + v * m_a[3], down = m_b[1] + v * m_b[3];
    if (std::abs(across) > nothing)
        return {(x - v * m_a[2]) / across, v};
    return {std::abs(down) > nothing ? (-y - v * m_b[2]) / down : 0, v};
}

PlanePoint ProjectiveMap::operator()(PlanePoint point) const
{
    const double w = point.x * m[0][2] + point.y * m[1][2] + m[2][2];
    if (!(std::abs(w) > nothing))
        return point;
    return {(point.x * m[0][0] + point.y * m[1][0] + m[2][0]) / w,
            (point.x * m[0][1] + point.y * m[1][1] + m[2][1]) / w};
}

ProjectiveMap ProjectiveMap::Inverse() const
{
    ProjectiveMap adjugate;
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column) {
            const size_t r1 = (column + 1) % 3, r2 = (column + 2) % 3, c1 = (row + 1) % 3, c2 = (row + 2) % 3;
            adjugate.m[row][column] = m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
        }
    return adjugate;
}

ProjectiveMap ProjectiveMap::SquareToQuad(const Corners& corners)
{
    const auto& [p0, p1, p2, p3] = corners;
    const PlanePoint d1 = p1 - p2, d2 = p3 - p2, sum = p0 - p1 + p2 - p3;
    const double area = cross(d1, d2);
    if (!(std::abs(area) > nothing))
        return {};
    const double g = cross(sum, d2) / area, h = cross(d1, sum) / area;
    return {{{{p1.x - p0.x + g * p1.x, p1.y - p0.y + g * p1.y, g},
              {p3.x - p0.x + h * p3.x, p3.y - p0.y + h * p3.y, h},
              {p0.x, p0.y, 1}}}};
}

PlanePoint wrap_unit(PlanePoint unit)
{
    return {unit.x - std::floor(unit.x), unit.y - std::floor(unit.y)};
}

} // namespace bristlon
