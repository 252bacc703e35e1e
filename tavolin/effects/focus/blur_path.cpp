#include "tavolin/effects/focus/blur_path.h"

#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/pen_drag.h"

#include <algorithm>
#include <cmath>

namespace
{

// Makes a path from the places of a pen, which shakes: places that lie close together count once, and small corners are
// rounded.
class PathSmoother
{
public:
    explicit PathSmoother(std::vector<TNxPoint>& path) : m_path(path) {}

    void Add(const TNxPoint& place)
    {
        m_oldest = m_middle;
        m_middle = m_newest;
        m_newest = place;
        ++m_count;
        if (m_count == 2)
            m_path = {m_middle};
        else if (m_count > 2)
            Append(IsCorner() ? m_middle : Rounded());
    }

    void Finish()
    {
        if (m_count > 1)
            Append(m_newest);
    }

private:
    void Append(const TNxPoint& point)
    {
        if (m_path.size() < BlurPath::most_points)
            m_path.push_back(point);
    }

    // The middle place lies far from the line between its neighbours.
    bool IsCorner() const
    {
        constexpr double far = 0x4FFFF;
        const double x = double(m_newest.x) - m_oldest.x, y = double(m_newest.y) - m_oldest.y;
        const double area = x * (double(m_middle.y) - m_oldest.y) - y * (double(m_middle.x) - m_oldest.x);
        const double length = std::hypot(x, y);
        return length > 0 && std::abs(area) / length > far;
    }

    TNxPoint Rounded() const
    {
        const auto mean = [](int64_t a, int64_t b, int64_t c) { return int32_t((a + 2 * b + c) / 4); };
        return {mean(m_newest.x, m_middle.x, m_oldest.x), mean(m_newest.y, m_middle.y, m_oldest.y)};
    }

    std::vector<TNxPoint>& m_path;
    TNxPoint m_newest, m_middle, m_oldest;
    int m_count = 0;
};

// The samples of a pen that say something new.
class MovedSamples
{
public:
    explicit MovedSamples(const BrushSavePnt& first) : m_last(first) {}

    bool Take(const BrushSavePnt& sample)
    {
        constexpr int near = 2, near_and_soon = 10, soon = 3; // squares of window pixels; ticks
        const int64_t dx = (sample.x >> 16) - (m_last.x >> 16), dy = (sample.y >> 16) - (m_last.y >> 16);
        const int64_t square = dx * dx + dy * dy;
        if (square < near || (square < near_and_soon && sample.time - m_last.time < soon))
            return false;
        m_last = sample;
        return true;
    }

private:
    BrushSavePnt m_last;
};

// The way of the pen in the current port, until the end of the scope. Lines that are drawn twice disappear.
class PenTrail
{
public:
    explicit PenTrail(Point first) : m_places{first} {}
    ~PenTrail()
    {
        for (size_t i = 1; i < m_places.size(); ++i)
            DrawLine(m_places[i - 1], m_places[i]);
    }
    PenTrail(const PenTrail&) = delete;
    PenTrail& operator=(const PenTrail&) = delete;

    void Add(Point place)
    {
        DrawLine(m_places.back(), place);
        m_places.push_back(place);
    }

private:
    static void DrawLine(Point from, Point to)
    {
        PenMode(patXor);
        MoveTo(from.h, from.v);
        MacLineTo(to.h, to.v);
        PenNormal();
    }

    std::vector<Point> m_places;
};

Point pixel_of(const BrushSavePnt& sample)
{
    return {int16_t(sample.y >> 16), int16_t(sample.x >> 16)};
}

} // namespace

const TNxPoint& BlurPath::At(double part) const
{
    const auto last = double(m_points.size() - 1);
    return m_points[size_t(std::clamp(last * part + 0.5, 0.0, last))];
}

void BlurPath::Draw(const canvas& document, Point press)
{
    const CurrentPort port(document.window);
    const ClipScope clip(document.view_state.content_rect);
    const auto in_picture = [&document](const BrushSavePnt& sample) {
        return document.WindowFixedToPictureFixed({sample.x, sample.y});
    };
    PenDrag drag(press);
    PenTrail trail(press);
    MovedSamples moved(drag.Where());
    PathSmoother path(m_points);
    path.Add(in_picture(drag.Where()));
    while (drag.Follow([&](const BrushSavePnt& sample) {
        if (!moved.Take(sample))
            return;
        path.Add(in_picture(sample));
        trail.Add(pixel_of(sample));
    }))
        ;
    path.Finish();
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
