#include "tavolin/effects/focus/blur_path.h"

#include "tavolin/effects/pen_way.h"

#include <algorithm>

const TNxPoint& BlurPath::At(double part) const
{
    const auto last = double(m_points.size() - 1);
    return m_points[size_t(std::clamp(last * part + 0.5, 0.0, last))];
}

void BlurPath::Draw(const canvas& document, Point press)
{
    std::vector<TNxPoint> points;
    const auto add = [&](const BrushSavePnt& place) {
        if (points.size() < most_points)
            points.push_back({place.x, place.y});
    };
    follow_pen_way(document, press, add, PenTrail::Shown);
    if (points.size() > 1)
        m_points = std::move(points);
}

std::vector<int32_t> BlurPath::Numbers() const
{
    std::vector<int32_t> numbers;
    for (const TNxPoint& point : m_points)
        numbers.insert(numbers.end(), {point.x, point.y});
    return numbers;
}

void BlurPath::SetNumbers(const std::vector<int32_t>& numbers)
{
    const size_t count = std::min(numbers.size() / 2, most_points);
    if (count == 0)
        return;
    m_points.clear();
    for (size_t i = 0; i < count; ++i)
        m_points.push_back({numbers[2 * i], numbers[2 * i + 1]});
}
