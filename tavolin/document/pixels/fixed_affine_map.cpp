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
    a_ = a;
    b_ = b;
    c_ = c;
    d_ = d;
    dest_h_ = dest_h;
    dest_v_ = dest_v;
    source_h_ = source_h;
    source_v_ = source_v;
}

void FixedAffineMap::Get(Fixed* a, Fixed* b, Fixed* c, Fixed* d, int32_t* dest_h, int32_t* dest_v, int32_t* source_h,
                         int32_t* source_v) const
{
    const auto give = [](int32_t* out, int32_t value) {
        if (out)
            *out = value;
    };
    give(a, a_);
    give(b, b_);
    give(c, c_);
    give(d, d_);
    give(dest_h, dest_h_);
    give(dest_v, dest_v_);
    give(source_h, source_h_);
    give(source_v, source_v_);
}

void FixedAffineMap::OffsetSourceOrigin(TNxPoint by)
{
    source_h_ = wrapping_sum(source_h_, by.x);
    source_v_ = wrapping_sum(source_v_, by.y);
}

void FixedAffineMap::MapPoint(TNxPoint& point) const
{
    const double x = double(point.x) - source_h_;
    const double y = double(point.y) - source_v_;
    const auto place = [](double scaled, int32_t origin) { return nearest(std::nearbyint(scaled) + origin); };
    if (IsDiagonal())
        point = {place(x * a_ / 65536, dest_h_), place(y * d_ / 65536, dest_v_)};
    else
        point = {place((x * a_ + y * c_) / 65536, dest_h_), place((x * b_ + y * d_) / 65536, dest_v_)};
}

void FixedAffineMap::MapRealPoint(double point[2]) const
{
    const double x = point[0] - source_h_;
    const double y = point[1] - source_v_;
    point[0] = (x * a_ + y * c_) / 65536 + dest_h_;
    point[1] = (x * b_ + y * d_) / 65536 + dest_v_;
}

void FixedAffineMap::MapVector(TNxPoint& vector) const
{
    if (IsTranslation())
        return;
    const double x = vector.x;
    const double y = vector.y;
    vector = {nearest((x * a_ + y * c_) / 65536), nearest((x * b_ + y * d_) / 65536)};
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
    const double determinant = (double(a_) * d_ - double(b_) * c_) / 65536 / 65536;
    return nearest(std::sqrt(std::abs(determinant)) * 65536);
}

void extend_rect_by_point(TNxRect& rect, TNxPoint point)
{
    rect.left = std::min(rect.left, point.x);
    rect.right = std::max(rect.right, point.x);
    rect.top = std::min(rect.top, point.y);
    rect.bottom = std::max(rect.bottom, point.y);
}
