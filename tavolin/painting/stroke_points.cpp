#include "tavolin/painting/stroke_points.h"

namespace
{

int16_t nearest(Fixed value)
{
    return int16_t((int64_t(value) + 0x8000) >> 16);
}

} // namespace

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
