#include "tavolin/painting/stroke_points.h"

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
    points.clear();
    box = {};
}

void StrokePointList::Append(const BrushSavePnt& point)
{
    if (points.size() < most_points)
        points.push_back(point);
}

void StrokePointList::Move(Fixed h, Fixed v)
{
    for (BrushSavePnt& point : points) {
        point.x += h;
        point.y += v;
    }
    box = {box.left + h, box.top + v, box.right + h, box.bottom + v};
}

void StrokePointList::Center()
{
    if (points.empty())
        return;
    const auto [left, right] =
        std::minmax_element(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.y < b.y; });
    box = {left->x, top->y, right->x, bottom->y};
    centre_h = Fixed((int64_t(box.left) + box.right) / 2);
    centre_v = Fixed((int64_t(box.top) + box.bottom) / 2);
    Move(-centre_h, -centre_v);
    start_h = points.front().x;
    start_v = points.front().y;
}

void StrokePointList::BeginAtOrigin()
{
    Move(-start_h, -start_v);
}

void StrokePointList::BeginAtCenter()
{
    Move(start_h, start_v);
}

Rect StrokePointList::Bounds() const
{
    return {int16_t(nearest(box.top) - 1), int16_t(nearest(box.left) - 1), int16_t(nearest(box.bottom) + 1),
            int16_t(nearest(box.right) + 1)};
}
