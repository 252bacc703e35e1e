#include "tavolin/engine/stroke_points.h"

#include <algorithm>
#include <cmath>

namespace
{

int16_t nearest(Fixed value)
{
    return int16_t((int64_t(value) + 0x8000) >> 16);
}

} // namespace

std::vector<BrushSavePnt> points_of_straight_way(const BrushSavePnt& from, const BrushSavePnt& to)
{
    constexpr double gap = 4 * 65536;
    const double way_h = double(to.x) - from.x, way_v = double(to.y) - from.y;
    const int count = std::max(int(std::ceil(std::hypot(way_h, way_v) / gap)), 1);
    std::vector<BrushSavePnt> points(size_t(count), to);
    for (int i = 1; i < count; ++i) {
        const double share = double(i) / count;
        BrushSavePnt& point = points[size_t(i - 1)];
        point.x = from.x + Fixed(std::lround(share * way_h));
        point.y = from.y + Fixed(std::lround(share * way_v));
        point.time = from.time + int32_t(share * (to.time - from.time));
    }
    return points;
}

void StrokePointList::Clear()
{
    m_points.clear();
    m_box = {};
}

void StrokePointList::Append(const BrushSavePnt& point)
{
    if (m_points.size() < most_points)
        m_points.push_back(point);
}

void StrokePointList::Move(Fixed h, Fixed v)
{
    for (BrushSavePnt& point : m_points) {
        point.x += h;
        point.y += v;
    }
    m_box = {m_box.left + h, m_box.top + v, m_box.right + h, m_box.bottom + v};
}

void StrokePointList::Center()
{
    if (m_points.empty())
        return;
    const auto [left, right] =
        std::minmax_element(m_points.begin(), m_points.end(), [](const auto& a, const auto& b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(m_points.begin(), m_points.end(), [](const auto& a, const auto& b) { return a.y < b.y; });
    m_box = {left->x, top->y, right->x, bottom->y};
    m_centre_h = Fixed((int64_t(m_box.left) + m_box.right) / 2);
    m_centre_v = Fixed((int64_t(m_box.top) + m_box.bottom) / 2);
    Move(-m_centre_h, -m_centre_v);
    m_start_h = m_points.front().x;
    m_start_v = m_points.front().y;
}

void StrokePointList::BeginAtOrigin()
{
    Move(-m_start_h, -m_start_v);
}

void StrokePointList::BeginAtCenter()
{
    Move(m_start_h, m_start_v);
}

Rect StrokePointList::Bounds() const
{
    return {int16_t(nearest(m_box.top) - 1), int16_t(nearest(m_box.left) - 1), int16_t(nearest(m_box.bottom) + 1),
            int16_t(nearest(m_box.right) + 1)};
}
