#include "tavolin/colour/wheel_geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double nothing = 1e-6;
const double slope = std::tan(std::numbers::pi / 6); // of the triangle's slanted edges

constexpr uint32_t pack_hls(int hue, int saturation, int lightness)
{
    return uint32_t(hue) << 24 | uint32_t(std::clamp(saturation, 0, 255)) << 16 |
           uint32_t(std::clamp(lightness, 0, 255)) << 8;
}

} // namespace

WheelGeometry::WheelGeometry(double size, double ring_width) : m_ring_centre(int(size / 2 + 0.5))
{
    const double width = std::max(ring_width, 1.0);
    centre = size / 2;
    outer_radius = centre - 2;
    inner_radius = outer_radius - width;
    const double corner = std::max(centre - width - 4, 1.0); // distance of the triangle's corners from the centre
    left = centre - corner * std::sin(std::numbers::pi / 6);
    right = centre + corner;
    top = centre - corner * std::cos(std::numbers::pi / 6);
    bottom = centre + corner * std::cos(std::numbers::pi / 6);
}

bool WheelGeometry::IsOnRing(PlanePoint point) const
{
    const double dx = m_ring_centre - point.x, dy = point.y - m_ring_centre;
    const double square = dx * dx + dy * dy;
    return inner_radius * inner_radius < square && square < outer_radius * outer_radius;
}

uint8_t WheelGeometry::HueAt(PlanePoint point) const
{
    double turn = std::atan2(m_ring_centre - point.x, point.y - m_ring_centre) / (2 * std::numbers::pi);
    if (turn < 0)
        turn += 1;
    return uint8_t(turn * 255 + 0.5);
}

double WheelGeometry::RingCoverage(PlanePoint point) const
{
    const double distance = std::hypot(point.x - m_ring_centre, point.y - m_ring_centre);
    const double half = (outer_radius - inner_radius) / 2;
    return std::clamp((half - std::abs(distance - (inner_radius + half))) / soft_edge, 0.0, 1.0);
}

double WheelGeometry::WidthAt(double y) const
{
    return (bottom - centre - std::abs(centre - y)) / slope;
}

bool WheelGeometry::IsBelow(PlanePoint point) const
{
    return point.y - centre > (right - point.x) * slope + nothing;
}

bool WheelGeometry::IsAbove(PlanePoint point) const
{
    return centre - point.y > (right - point.x) * slope + nothing;
}

bool WheelGeometry::IsInTriangle(PlanePoint point) const
{
    return point.x >= left - nothing && !IsBelow(point) && !IsAbove(point);
}

PlanePoint WheelGeometry::ClampToTriangle(PlanePoint point) const
{
    const bool below = IsBelow(point), above = IsAbove(point);
    const PlanePoint inside = {std::clamp(point.x, left, right), std::clamp(point.y, top, bottom)};
    if (below && above)
        return {right, centre};
    if (below)
        return {inside.x, centre + (right - inside.x) * slope};
    if (above)
        return {inside.x, centre - (right - inside.x) * slope};
    return inside;
}

uint32_t WheelGeometry::ColourAt(PlanePoint point, uint8_t hue) const
{
    const double width = WidthAt(point.y);
    const double saturation = width > nothing ? (point.x - left) / width : 0; // the corners have no width
    const double lightness = 1 - (point.y - top) / (bottom - top);
    return pack_hls(hue, int(saturation * 255 + 0.5), int(lightness * 255 + 0.5));
}

PlanePoint WheelGeometry::PointOf(uint32_t hls) const
{
    const double saturation = (hls >> 16 & 0xFF) / 255.0, lightness = (hls >> 8 & 0xFF) / 255.0;
    const double y = top + (1 - lightness) * (bottom - top);
    return {left + WidthAt(y) * saturation, y};
}

double WheelGeometry::TriangleCoverage(PlanePoint point) const
{
    const double distance = (right - point.x) * slope - std::abs(point.y - centre);
    return std::clamp(distance / soft_edge, 0.0, 1.0);
}

uint32_t smooth_hls_to_rgb(uint32_t hls)
{
    const double saturation = (hls >> 16 & 0xFF) / 255.0, lightness = (hls >> 8 & 0xFF) / 255.0;
    const double high =
        lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const double low = 2 * lightness - high;
    const double turn = (hls >> 24) / 256.0; // blue at 0, red at a third
    const auto channel = [&](double peak) {
        double sector = std::abs(turn - peak);
        sector = 6 * std::min(sector, 1 - sector);
        return uint32_t(std::lround((low + (high - low) * std::clamp(2 - sector, 0.0, 1.0)) * 255));
    };
    return channel(1 / 3.0) << 16 | channel(2 / 3.0) << 8 | channel(0);
}
