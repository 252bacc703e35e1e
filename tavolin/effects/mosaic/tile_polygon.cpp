#include "tavolin/effects/mosaic/tile_polygon.h"

#include "nxcore/geometry/plane_point.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double one = 65536;

} // namespace

TilePolygon::TilePolygon(TilePoints points) : m_points(std::move(points))
{
    if (m_points.empty())
        return;
    const auto [left, right] = std::ranges::minmax(m_points, {}, &TNxPoint::x);
    const auto [top, bottom] = std::ranges::minmax(m_points, {}, &TNxPoint::y);
    m_bounds = {left.x, top.y, right.x, bottom.y};
}

double TilePolygon::SignedArea() const
{
    double sum = 0;
    for (size_t i = 0; i < m_points.size(); ++i) {
        const PlanePoint from = plane_point(m_points[i]) - plane_point(m_points.front());
        const PlanePoint to = plane_point(m_points[(i + 1) % m_points.size()]) - plane_point(m_points.front());
        sum += cross(from, to);
    }
    return sum / 2 / one / one;
}

double TilePolygon::Area() const
{
    return std::abs(SignedArea());
}

bool TilePolygon::IsClockwise() const
{
    return SignedArea() > 0;
}

TilePolygon TilePolygon::Clockwise() const
{
    return IsClockwise() ? *this : TilePolygon(TilePoints(m_points.rbegin(), m_points.rend()));
}

bool TilePolygon::Contains(TNxPoint place) const
{
    bool inside = false;
    for (size_t i = 0; i < m_points.size(); ++i) {
        const TNxPoint a = m_points[i], b = m_points[(i + 1) % m_points.size()];
        if ((a.y > place.y) != (b.y > place.y) &&
            place.x < a.x + (double(b.x) - a.x) * (double(place.y) - a.y) / (double(b.y) - a.y))
            inside = !inside;
    }
    return inside;
}

TNxPoint TilePolygon::Middle() const
{
    return {int32_t((int64_t(m_bounds.left) + m_bounds.right) / 2),
            int32_t((int64_t(m_bounds.top) + m_bounds.bottom) / 2)};
}

bool bounds_meet(const TNxRect& a, const TNxRect& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}
