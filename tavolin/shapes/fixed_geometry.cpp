#include "tavolin/shapes/fixed_geometry.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double one = 65536;

// What does not fit becomes the nearest end.
int32_t rounded(double value)
{
    return int32_t(std::clamp(std::floor(value + 0.5), -2147483648.0, 2147483647.0));
}

} // namespace

TNxPoint transform_point(const fixed_transform& transform, TNxPoint point)
{
    const double x = double(transform.a) * point.x + double(transform.c) * point.y;
    const double y = double(transform.b) * point.x + double(transform.d) * point.y;
    return {rounded(x / one + transform.tx), rounded(y / one + transform.ty)};
}

void transform_rect_bounds(const fixed_transform& transform, TNxRect& rect)
{
    if (rect.Invalid())
        return;
    TNxRect bounds = TNxRect::kInvalid;
    for (const TNxPoint corner : {rect.TopLeft(), rect.TopRight(), rect.BottomLeft(), rect.BottomRight()}) {
        const TNxPoint moved = transform_point(transform, corner);
        bounds.Union({moved, moved});
    }
    rect = bounds;
}

TNxPoint point_scale(TNxPoint point, Fixed scale)
{
    return {rounded(point.x * (scale / one)), rounded(point.y * (scale / one))};
}

Fixed point_length(TNxPoint point)
{
    return rounded(std::hypot(point.x, point.y));
}

Fixed point_cross(TNxPoint p, TNxPoint q)
{
    return rounded((double(q.y) * p.x - double(p.y) * q.x) / one);
}

void point_normalize(TNxPoint& point)
{
    const double length = std::hypot(point.x, point.y);
    if (length > 0)
        point = {rounded(point.x * one / length), rounded(point.y * one / length)};
}

TNxRect fixed_rect_to_pixels(const TNxRect& rect)
{
    const auto up = [](Fixed value) { return int32_t((int64_t(value) + 0xFFFF) >> 16); };
    return {rect.left >> 16, rect.top >> 16, up(rect.right), up(rect.bottom)};
}

void rect_scale_about_center(TNxRect& rect, Fixed scale)
{
    if (rect.Invalid())
        return;
    const auto middle = [](int64_t a, int64_t b) { return double((a + b) >> 1); };
    const double x = middle(rect.left, rect.right), y = middle(rect.top, rect.bottom);
    const auto scaled = [scale](int32_t side, double centre) {
        return rounded(centre + (side - centre) * (scale / one));
    };
    rect = {scaled(rect.left, x), scaled(rect.top, y), scaled(rect.right, x), scaled(rect.bottom, y)};
}

Rect rect_to_short_rect(const TNxRect& rect)
{
    return {int16_t(rect.top), int16_t(rect.left), int16_t(rect.bottom), int16_t(rect.right)};
}
