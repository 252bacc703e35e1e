#include "nxcore/geometry/rect.h"

#include <algorithm>
#include <cmath>

namespace
{

int32_t scaled(int32_t coordinate, float factor)
{
    return int32_t(std::floor(double(coordinate) * factor + 0.5));
}

} // namespace

bool TNxRect::PtInside(TNxPoint point) const
{
    return point.y >= top && point.y < bottom && point.x >= left && point.x < right;
}

TNxPoint TNxRect::PinPoint(TNxPoint point) const
{
    return {std::min(std::max(point.x, left), right - 1), std::min(std::max(point.y, top), bottom - 1)};
}

bool TNxRect::RectInside(const TNxRect& other) const
{
    return !Empty() && !other.Empty() && other.left >= left && other.top >= top && other.right <= right &&
           other.bottom <= bottom;
}

bool TNxRect::RectInRect(const TNxRect& other) const
{
    return other.left < right && left < other.right && other.top < bottom && top < other.bottom;
}

void TNxRect::PtToRect(TNxPoint a, TNxPoint b)
{
    Set(std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y));
}

void TNxRect::SetInvalid()
{
    Set(INT32_MAX, INT32_MAX, -INT32_MAX, -INT32_MAX);
}

void TNxRect::Inset(int32_t dx, int32_t dy)
{
    Set(left + dx, top + dy, right - dx, bottom - dy);
}

void TNxRect::Offset(int32_t dx, int32_t dy)
{
    Set(left + dx, top + dy, right + dx, bottom + dy);
}

TNxRect& TNxRect::operator+=(TNxPoint by)
{
    Offset(by.x, by.y);
    return *this;
}

TNxRect& TNxRect::operator-=(TNxPoint by)
{
    Offset(-by.x, -by.y);
    return *this;
}

void TNxRect::Scale(float factor)
{
    Set(scaled(left, factor), scaled(top, factor), scaled(right, factor), scaled(bottom, factor));
}

void TNxRect::Union(const TNxRect& other)
{
    Set(std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
        std::max(bottom, other.bottom));
}

void TNxRect::SafeUnion(const TNxRect& other)
{
    if (Empty())
        *this = other;
    else if (!other.Empty())
        Union(other);
}

void TNxRect::UnionPt(TNxPoint point)
{
    Union(TNxRect(point, point));
}

bool TNxRect::Intersect(const TNxRect& other, bool zeroIfEmpty)
{
    if (!Empty()) {
        Set(std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom));
        if (!Empty())
            return true;
    }
    if (zeroIfEmpty)
        SetEmpty();
    else
        SetInvalid();
    return false;
}

void TNxRect::CenterInside(const TNxRect& other)
{
    const int32_t width = GetWidth();
    const int32_t height = GetHeight();
    left = int32_t((double(other.left) + other.right) * 0.5 - width * 0.5);
    bottom = int32_t((double(other.top) + other.bottom) * 0.5 + height * 0.5);
    right = left + width;
    top = bottom - height;
}

void TNxRect::Proportion(const TNxRect& other)
{
    const double longer = std::max(other.GetHeight(), other.GetWidth());
    if (longer == 0)
        return SetEmpty();
    const double factor = std::max(GetHeight(), GetWidth()) / longer;
    const double width = other.GetWidth() * factor;
    const double height = other.GetHeight() * factor;
    top = int32_t((GetHeight() - height) * 0.5);
    left = int32_t((GetWidth() - width) * 0.5);
    bottom = int32_t(height + top);
    right = int32_t(width + left);
}
