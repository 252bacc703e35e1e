#include "tavolin/document/compositing/view_scan.h"

#include "tavolin/document/pixels/fixed_affine_map.h"

#include <algorithm>

namespace
{

int64_t floor_quotient(int64_t value, int64_t divisor)
{
    return value >= 0 ? value / divisor : -((-value + divisor - 1) / divisor);
}

int64_t ceiling_quotient(int64_t value, int64_t divisor)
{
    return -floor_quotient(-value, divisor);
}

// Narrows [first, end) to the steps at which `start + i * step` lies in [low, high).
void keep_inside(int64_t& first, int64_t& end, int64_t start, int64_t step, int64_t low, int64_t high)
{
    if (step == 0) {
        if (start < low || start >= high)
            end = first;
    } else if (step > 0) {
        first = std::max(first, ceiling_quotient(low - start, step));
        end = std::min(end, ceiling_quotient(high - start, step));
    } else {
        first = std::max(first, floor_quotient(start - high, -step) + 1);
        end = std::min(end, floor_quotient(start - low, -step) + 1);
    }
}

} // namespace

ViewScan::ViewScan(const FixedAffineMap& window_to_picture, Fixed view_zoom) : zoom(view_zoom)
{
    int32_t picture_h, picture_v, window_h, window_v;
    window_to_picture.Get(&across_x, &across_y, &down_x, &down_y, &picture_h, &picture_v, &window_h, &window_v);
    x = picture_h - ((int64_t(window_h) * across_x + int64_t(window_v) * down_x + 0x8000) >> 16);
    y = picture_v - ((int64_t(window_h) * across_y + int64_t(window_v) * down_y + 0x8000) >> 16);
    // In turned views, corners lie on the border to other pixels.
    x += (across_x + down_x) / 2;
    y += (across_y + down_y) / 2;
    // So do middles at some scales, such as 75 and 150%. Steps are rounded, and add up differently when the view is
    // scrolled: such pixels always show what lies behind the border.
    if (zoom != 0x10000) {
        const Fixed step = std::max(std::abs(across_x), std::abs(across_y));
        const Fixed rounding = std::min(0x1000, step / 4); // less than lies between the middle of a pixel and the next
        x += rounding;
        y += rounding;
    }
}

ViewScan ViewScan::From(int origin_h, int origin_v) const
{
    ViewScan moved = *this;
    moved.x -= int64_t(origin_h) * 65536;
    moved.y -= int64_t(origin_v) * 65536;
    return moved;
}

ScanSpan clip_scan_span(const ViewScan& scan, int row, int left, int right, const Rect& clip)
{
    int64_t first = left, end = right;
    keep_inside(first, end, scan.X(0, row), scan.across_x, clip.left * 65536LL, clip.right * 65536LL);
    keep_inside(first, end, scan.Y(0, row), scan.across_y, clip.top * 65536LL, clip.bottom * 65536LL);
    return first < end ? ScanSpan{int(first), int(end - first)} : ScanSpan{};
}
