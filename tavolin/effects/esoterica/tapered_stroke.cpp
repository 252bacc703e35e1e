#include "tavolin/effects/esoterica/tapered_stroke.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr double to_nearest = 0.5, down = -0.5; // of coverages, before the fraction is cut off
constexpr uint8_t covered = 252;                // all over: soft lines fade from their very middle on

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

Rect box_around(PlanePoint middle, double radius)
{
    return pixels_between(middle.x - radius, middle.y - radius, middle.x + radius, middle.y + radius);
}

int blocks_along(int length, int side)
{
    return (std::max(length, 0) + side - 1) / side;
}

} // namespace

TaperedStroke::TaperedStroke(CoverageMap& map, Edge edge, DabProfile tip, const Rect& part)
    : m_map(map),
      m_edge(edge),
      m_tip(tip),
      m_part(part),
      m_block_columns(blocks_along(rect_width(part), block_side)),
      m_least(size_t(m_block_columns) * size_t(blocks_along(rect_height(part), block_side)), 0),
      m_open_blocks(m_least.size())
{
}

Rect TaperedStroke::Bounds(PlanePoint from, PlanePoint to, double from_radius, double to_radius, Edge edge)
{
    return united_rects(box_around(from, drawn_radius(from_radius, edge)),
                        box_around(to, drawn_radius(to_radius, edge)));
}

void TaperedStroke::LineTo(PlanePoint from, PlanePoint to, double from_radius, double to_radius)
{
    const double length = (to - from).Length();
    if (!(length > 0))
        return;
    const PlanePoint direction = (to - from).Unit();
    PlanePoint cut = direction;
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

void TaperedStroke::DrawBody(const Line& line, PlanePoint end_cut)
{
    if (line.length + line.to_radius < line.from_radius) // the circle at its end lies within the one at its start
        DrawCap(line.from, line.from_radius, line.direction);
    const double from_radius = drawn_radius(line.from_radius, m_edge), to_radius = drawn_radius(line.to_radius, m_edge);
    const auto distance_from_line = [&](PlanePoint from_start) { return std::abs(cross(from_start, line.direction)); };
    const Area area = {Bounds(line.from, line.to, line.from_radius, line.to_radius, m_edge),
                       std::max(from_radius, to_radius)};
    Draw(
        area, down,
        [&](PlanePoint place) {
            const PlanePoint from_start = place - line.from;
            const double along = dot(from_start, line.direction);
            const bool is_between = along >= 0 && along <= line.length && dot(from_start, line.start_cut) >= 0 &&
                                    dot(place - line.to, end_cut) <= 0;
            const double radius = from_radius + along / line.length * (to_radius - from_radius);
            return std::pair(is_between ? distance_from_line(from_start) / radius : 1, radius);
        },
        [&](PlanePoint place) { return distance_from_line(place - line.from); });
}

void TaperedStroke::DrawCap(PlanePoint middle, double radius, PlanePoint direction)
{
    radius = drawn_radius(radius, m_edge);
    Draw(
        {box_around(middle, radius), radius}, to_nearest,
        [&](PlanePoint place) {
            const PlanePoint away = place - middle;
            return std::pair(dot(away, direction) >= 0 ? away.QuickLength() / radius : 1, radius);
        },
        [&](PlanePoint place) { return (place - middle).QuickLength(); });
}

void TaperedStroke::DrawJoint(PlanePoint middle, double radius, PlanePoint next, PlanePoint previous)
{
    radius = drawn_radius(radius, m_edge);
    Draw(
        {box_around(middle, radius), radius}, to_nearest,
        [&](PlanePoint place) {
            const PlanePoint away = place - middle;
            const bool is_between = dot(away, next) <= 0 && dot(away, previous) >= 0;
            return std::pair(is_between ? away.QuickLength() / radius : 1, radius);
        },
        [&](PlanePoint place) { return (place - middle).QuickLength(); });
}

template <class Distance, class DistanceFromMiddle>
void TaperedStroke::Draw(const Area& drawn, double rounding, const Distance& distance_at,
                         const DistanceFromMiddle& from_middle)
{
    constexpr double half_block = block_side * 0.7072; // from its middle to a corner
    const Rect area = common_rect(drawn.bounds, m_part);
    if (is_empty_rect(area))
        return;
    for (int row = (area.top - m_part.top) / block_side; m_part.top + row * block_side < area.bottom; ++row)
        for (int column = (area.left - m_part.left) / block_side; m_part.left + column * block_side < area.right;
             ++column) {
            uint8_t& least = m_least[size_t(row) * size_t(m_block_columns) + size_t(column)];
            if (least >= covered)
                continue;
            const int top = m_part.top + row * block_side, left = m_part.left + column * block_side;
            const PlanePoint middle = {left + block_side / 2.0, top + block_side / 2.0};
            const double nearest = std::max(from_middle(middle) - half_block, 0.0) / drawn.radius;
            if (nearest >= 1 || Coverage(1 - nearest, drawn.radius, rounding) <= least)
                continue;
            const Rect block = common_rect(
                {to_short(top), to_short(left), to_short(top + block_side), to_short(left + block_side)}, m_part);
            DrawPart(common_rect(block, area), rounding, distance_at);
            least = LeastIn(block);
            m_open_blocks -= least >= covered;
        }
}

template <class Distance>
void TaperedStroke::DrawPart(const Rect& part, double rounding, const Distance& distance_at)
{
    for (int v = part.top; v < part.bottom; ++v) {
        const std::span<uint8_t> row = m_map.Row(v);
        for (int h = part.left; h < part.right; ++h) {
            uint8_t& value = row[size_t(h - m_map.Area().left)];
            if (value >= covered)
                continue;
            const auto [distance, radius] = distance_at({double(h), double(v)});
            if (distance < 1)
                value = std::max(value, Coverage(1 - distance, radius, rounding));
        }
    }
}

uint8_t TaperedStroke::LeastIn(const Rect& block) const
{
    uint8_t least = 255;
    for (int v = block.top; v < block.bottom; ++v)
        least = std::min(least, std::ranges::min(std::as_const(m_map).Row(v).subspan(
                                    size_t(block.left - m_map.Area().left), size_t(rect_width(block)))));
    return least;
}

uint8_t TaperedStroke::Coverage(double fraction, double radius, double rounding) const
{
    if (m_edge == Edge::Hard)
        fraction = std::min(fraction * radius, 1.0);
    return fraction >= 1 ? 255 : uint8_t(std::max(255 * bent_by_tip(fraction, m_tip) + rounding, 0.0));
}
