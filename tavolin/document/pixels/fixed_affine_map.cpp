#include "tavolin/document/pixels/fixed_affine_map.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{

// To the nearest integer, halves to even; what does not fit stops at the end of the range.
int32_t nearest(double value)
{
    const double limit = std::numeric_limits<int32_t>::max();
    return int32_t(std::clamp(std::nearbyint(value), -limit - 1, limit));
}

int32_t wrapping_sum(int32_t a, int32_t b)
{
    return int32_t(uint32_t(a) + uint32_t(b));
}

} // namespace

void FixedAffineMap::Set(Fixed a, Fixed b, Fixed c, Fixed d, int32_t dest_h, int32_t dest_v, int32_t source_h,
                         int32_t source_v)
{
    m_a = a;
    m_b = b;
    m_c = c;
    m_d = d;
    m_dest_h = dest_h;
    m_dest_v = dest_v;
    m_source_h = source_h;
    m_source_v = source_v;
}

void FixedAffineMap::Get(Fixed* a, Fixed* b, Fixed* c, Fixed* d, int32_t* dest_h, int32_t* dest_v, int32_t* source_h,
                         int32_t* source_v) const
{
    const auto give = [](int32_t* out, int32_t value) {
        if (out)
            *out = value;
    };
    give(a, m_a);
    give(b, m_b);
    give(c, m_c);
    give(d, m_d);
    give(dest_h, m_dest_h);
    give(dest_v, m_dest_v);
    give(source_h, m_source_h);
    give(source_v, m_source_v);
}

void FixedAffineMap::OffsetSourceOrigin(TNxPoint by)
{
    m_source_h = wrapping_sum(m_source_h, by.x);
    m_source_v = wrapping_sum(m_source_v, by.y);
}

void FixedAffineMap::MapPoint(TNxPoint& point) const
{
    const double x = double(point.x) - m_source_h;
    const double y = double(point.y) - m_source_v;
    const auto place = [](double scaled, int32_t origin) { return nearest(std::nearbyint(scaled) + origin); };
    if (IsDiagonal())
        point = {place(x * m_a / 65536, m_dest_h), place(y * m_d / 65536, m_dest_v)};
    else
        point = {place((x * m_a + y * m_c) / 65536, m_dest_h), place((x * m_b + y * m_d) / 65536, m_dest_v)};
}

void FixedAffineMap::MapRealPoint(double point[2]) const
{
    const double x = point[0] - m_source_h;
    const double y = point[1] - m_source_v;
    point[0] = (x * m_a + y * m_c) / 65536 + m_dest_h;
    point[1] = (x * m_b + y * m_d) / 65536 + m_dest_v;
}

void FixedAffineMap::MapVector(TNxPoint& vector) const
{
    if (IsTranslation())
        return;
    const double x = vector.x;
    const double y = vector.y;
    vector = {nearest((x * m_a + y * m_c) / 65536), nearest((x * m_b + y * m_d) / 65536)};
}

void FixedAffineMap::MapRect(TNxRect& rect) const
{
    if (rect.left > rect.right || rect.top > rect.bottom)
        return;
    TNxPoint corners[] = {
        {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
    constexpr int32_t most = std::numeric_limits<int32_t>::max();
    constexpr int32_t least = std::numeric_limits<int32_t>::min();
    rect = TNxRect(most, most, least, least);
    for (TNxPoint& corner : corners) {
        MapPoint(corner);
        extend_rect_by_point(rect, corner);
    }
}

Fixed FixedAffineMap::ScaleFactor() const
{
    const double determinant = (double(m_a) * m_d - double(m_b) * m_c) / 65536 / 65536;
    return nearest(std::sqrt(std::abs(determinant)) * 65536);
}

void extend_rect_by_point(TNxRect& rect, TNxPoint point)
{
    rect.left = std::min(rect.left, point.x);
    rect.right = std::max(rect.right, point.x);
    rect.top = std::min(rect.top, point.y);
    rect.bottom = std::max(rect.bottom, point.y);
}
