#include "tavolin/document/pixels/picture_wrap.h"

#include "tavolin/document/pixels/picture_sampling.h"

#include <algorithm>

namespace
{

constexpr int64_t one = 0x10000;

// Division that rounds down, so that repeats left and above of the picture count too.
int64_t repeats(int64_t value, int64_t size)
{
    return value >= 0 ? value / size : -((-value + size - 1) / size);
}

int64_t rest_of(int64_t value, int64_t size)
{
    return value - repeats(value, size) * size;
}

int clamped(int value, int low, int high)
{
    return std::max(low, std::min(value, high));
}

} // namespace

void wrap_or_clamp_pixel_position(int& x, int& y, const picture_record& within)
{
    const int width = within.width, height = within.height;
    if (!repeats_as_pattern(within)) {
        x = clamped(x, 0, width - 1);
        y = clamped(y, 0, height - 1);
        return;
    }
    const int64_t below = repeats(y, height), beside = repeats(x, width);
    const int64_t shifted_x = within.wrap_kind == WrapKind::ShiftedRows ? x - below * within.wrap_shift : x;
    const int64_t shifted_y = within.wrap_kind == WrapKind::ShiftedColumns ? y - beside * within.wrap_shift : y;
    x = int(rest_of(shifted_x, width));
    y = int(rest_of(shifted_y, height));
}

SampleArea::SampleArea(const picture_record& of, const TNxRect* rect, Fixed shift)
    : left(0), top(0), right(of.width), bottom(of.height), shift_fixed(rect ? shift : of.wrap_shift * one)
{
    if (!rect)
        return;
    left = rect->left >> 16;
    top = rect->top >> 16;
    right = rect->right >> 16;
    bottom = rect->bottom >> 16;
}

FixedPosition SampleArea::Wrapped(WrapKind kind, FixedPosition at) const
{
    const int64_t width = (right - left) * one, height = (bottom - top) * one;
    int64_t x = at.x - left * one, y = at.y - top * one;
    if (width <= 0 || height <= 0)
        return Clamped(at);
    if (kind == WrapKind::ShiftedRows)
        x -= repeats(y, height) * shift_fixed;
    else if (kind == WrapKind::ShiftedColumns)
        y -= repeats(x, width) * shift_fixed;
    return {rest_of(x, width) + left * one, rest_of(y, height) + top * one};
}

FixedPosition SampleArea::Clamped(FixedPosition at, int size) const
{
    const auto inside = [size](int64_t value, int low, int high) {
        return std::max(low * one, std::min(value, (high - size + 1) * one - 1));
    };
    return {inside(at.x, left, right), inside(at.y, top, bottom)};
}

FixedPosition SampleArea::FirstOf(const picture_record& of, Fixed x, Fixed y, int size) const
{
    const int64_t half = (size - 1) * one / 2;
    const FixedPosition first = {x - half, y - half};
    if (repeats_as_pattern(of))
        return Wrapped(of.wrap_kind, first);
    if (size == 2)
        return Clamped(first, size);
    // Larger squares may reach beyond the edge, which repeats: the outermost pixels count too.
    const FixedPosition corner = Clamped({x - one / 2, y - one / 2});
    return {std::min(corner.x, (right - 1) * one) - half + one / 2,
            std::min(corner.y, (bottom - 1) * one) - half + one / 2};
}

// Steps below or right of a shifted pattern land in the next repeat.
Point SampleArea::Neighbour(const picture_record& of, int x, int y, int h, int v) const
{
    int column = x + h, row = y + v;
    if (repeats_as_pattern(of)) {
        const int width = right - left, height = bottom - top;
        const int shift = int(shift_fixed >> 16);
        const bool below = row >= bottom, beside = column >= right;
        if (below && of.wrap_kind == WrapKind::ShiftedRows)
            column -= shift;
        if (beside && of.wrap_kind == WrapKind::ShiftedColumns)
            row -= shift;
        column = left + int(rest_of(column - left, std::max(width, 1)));
        row = top + int(rest_of(row - top, std::max(height, 1)));
    }
    return {int16_t(clamped(row, top, bottom - 1)), int16_t(clamped(column, left, right - 1))};
}

void wrap_pattern_point_fixed(Fixed& y, Fixed& x, const picture_record& within)
{
    if (!repeats_as_pattern(within))
        return;
    const FixedPosition at = SampleArea(within, nullptr, 0).Wrapped(within.wrap_kind, {x, y});
    x = Fixed(at.x);
    y = Fixed(at.y);
}

void wrap_or_clamp_point_in_rect(const picture_record& within, Fixed& x, Fixed& y, const TNxRect* rect, Fixed shift)
{
    const SampleArea area(within, rect, shift);
    const FixedPosition at = repeats_as_pattern(within) ? area.Wrapped(within.wrap_kind, {x, y}) : area.Clamped({x, y});
    x = Fixed(at.x);
    y = Fixed(at.y);
}
