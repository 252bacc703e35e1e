#include "tavolin/effects/esoterica/tapered_stroke.h"

#include <cmath>

namespace
{

constexpr double to_nearest = 0.5, down = -0.5; // of coverages, before the fraction is cut off

// Lines are never thinner than a pixel.
double drawn_radius(double radius, TaperedStroke::Edge edge)
{
    return std::max(edge == TaperedStroke::Edge::Hard ? radius + 0.5 : radius, 0.5);
}

double bent_by_tip(double fraction, DabProfile tip)
{
    switch (tip) {
    case DabProfile::Cusp:
        return fraction * fraction;
    case DabProfile::Cubic:
        return fraction * fraction * (3 - 2 * fraction);
    case DabProfile::Rounded:
        return 1 - (1 - fraction) * (1 - fraction);
    default:
        return fraction;
    }
}

Rect pixels_between(double left, double top, double right, double bottom)
{
    const auto side = [](double place) { return int16_t(std::clamp(place, -32768.0, 32767.0)); };
    return {side(std::floor(top)), side(std::floor(left)), side(std::ceil(bottom) + 1), side(std::ceil(right) + 1)};
}

Rect box_around(plane_vector middle, double radius)
{
    return pixels_between(middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius);
}

} // namespace

Rect TaperedStroke::Bounds(plane_vector from, plane_vector to, double from_radius, double to_radius, Edge edge)
{
    return united_rects(box_around(from, drawn_radius(from_radius, edge)),
                        box_around(to, drawn_radius(to_radius, edge)));
}

void TaperedStroke::LineTo(plane_vector from, plane_vector to, double from_radius, double to_radius)
{
    const double length = (to - from).Length();
    if (!(length > 0))
        return;
    const plane_vector direction = (to - from).Unit();
    plane_vector cut = direction;
    if (m_pending) {
        cut = direction + m_pending->direction;
        DrawBody(*m_pending, cut);
        DrawJoint(from, from_radius, direction, m_pending->direction);
    } else {
        DrawCap(from, from_radius, direction * -1);
    }
    m_pending = {from, to, from_radius, to_radius, direction, length, cut};
}

void TaperedStroke::End()
{
    if (!m_pending)
        return;
    DrawBody(*m_pending, m_pending->direction);
    DrawCap(m_pending->to, m_pending->to_radius, m_pending->direction);
    m_pending.reset();
}

void TaperedStroke::DrawBody(const Line& line, plane_vector end_cut)
{
    if (line.length + line.to_radius < line.from_radius) // the circle at its end lies within the one at its start
        DrawCap(line.from, line.from_radius, line.direction);
    const double from_radius = drawn_radius(line.from_radius, m_edge), to_radius = drawn_radius(line.to_radius, m_edge);
    Draw(Bounds(line.from, line.to, line.from_radius, line.to_radius, m_edge), down, [&](double x, double y) {
        const plane_vector place = {x, y}, from_start = place - line.from;
        const double along = dot(from_start, line.direction);
        const bool is_between = along >= 0 && along <= line.length && dot(from_start, line.start_cut) >= 0 &&
                                dot(place - line.to, end_cut) <= 0;
        const double radius = from_radius + along / line.length * (to_radius - from_radius);
        const double distance = std::abs(cross(from_start, line.direction));
        return std::pair(is_between ? distance / radius : 1, radius);
    });
}

void TaperedStroke::DrawCap(plane_vector middle, double radius, plane_vector direction)
{
    radius = drawn_radius(radius, m_edge);
    Draw(box_around(middle, radius), to_nearest, [&](double x, double y) {
        const plane_vector away = plane_vector{x, y} - middle;
        return std::pair(dot(away, direction) >= 0 ? away.Length() / radius : 1, radius);
    });
}

void TaperedStroke::DrawJoint(plane_vector middle, double radius, plane_vector next, plane_vector previous)
{
    radius = drawn_radius(radius, m_edge);
    Draw(box_around(middle, radius), to_nearest, [&](double x, double y) {
        const plane_vector away = plane_vector{x, y} - middle;
        const bool is_between = dot(away, next) <= 0 && dot(away, previous) >= 0;
        return std::pair(is_between ? away.Length() / radius : 1, radius);
    });
}

template <class Distance>
void TaperedStroke::Draw(const Rect& bounds, double rounding, const Distance& distance_at)
{
    const Rect area = common_rect(bounds, m_map.Area());
    for (int v = area.top; v < area.bottom; ++v) {
        const std::span<uint8_t> row = m_map.Row(v);
        for (int h = area.left; h < area.right; ++h) {
            const auto [distance, radius] = distance_at(h, v);
            if (distance >= 1)
                continue;
            uint8_t& value = row[size_t(h - m_map.Area().left)];
            value = std::max(value, Coverage(1 - distance, radius, rounding));
        }
    }
}

uint8_t TaperedStroke::Coverage(double fraction, double radius, double rounding) const
{
    if (m_edge == Edge::Hard)
        fraction = std::min(fraction * radius, 1.0);
    return fraction >= 1 ? 255 : uint8_t(std::max(255 * bent_by_tip(fraction, m_tip) + rounding, 0.0));
}
