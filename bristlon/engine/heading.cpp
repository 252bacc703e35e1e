#include "bristlon/engine/heading.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

StrokeHeading heading;

void StrokeHeading::Begin(const BrushSavePnt& start, float way)
{
    *this = {};
    m_way = way;
    m_places.push_back({start.x / 65536.0, start.y / 65536.0});
}

// A stroke that turns back keeps nothing of the way before: between the two it would seem to go aside.
void StrokeHeading::LeaveCorner(const PlanePoint& to)
{
    constexpr double tremor = 1.25; // pixels
    const PlanePoint& last = m_places.back();
    const double ahead = dot(to - last, m_heading);
    if (m_back == 0)
        m_corner = last;
    m_back = std::max(m_back - ahead, 0.0);
    if (m_back <= tremor)
        return;
    m_places.assign(1, m_corner);
    m_back = 0;
}

PlanePoint StrokeHeading::BackOnWay()
{
    double left = m_way;
    for (size_t i = m_places.size() - 1; i > 0; --i) {
        const PlanePoint to = m_places[i], from = m_places[i - 1];
        const double length = (to - from).Length();
        if (length >= left) {
            m_places.erase(m_places.begin(), m_places.begin() + ptrdiff_t(i - 1));
            return {std::lerp(to.x, from.x, left / length), std::lerp(to.y, from.y, left / length)};
        }
        left -= length;
    }
    return m_places.front();
}

void StrokeHeading::Follow(const BrushSavePnt& point)
{
    const PlanePoint to = in_pixels({point.x, point.y});
    if (m_places.empty() || to == m_places.back())
        return;
    m_gone += (to - m_places.back()).Length();
    LeaveCorner(to);
    m_places.push_back(to);
    const PlanePoint way = to - BackOnWay();
    const double length = way.Length();
    if (length > 0)
        m_heading = {way.x / length, way.y / length};
}

Fixed StrokeHeading::x() const
{
    return to_fixed(m_heading.x);
}

Fixed StrokeHeading::y() const
{
    return to_fixed(m_heading.y);
}

} // namespace bristlon
