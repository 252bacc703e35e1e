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

void wrap_or_clamp_pixel_position(int& x, int& y, const PictureRecord& within)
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

SampleArea::SampleArea(const PictureRecord& of, const TNxRect* rect, Fixed shift)
    : m_left(0), m_top(0), m_right(of.width), m_bottom(of.height), m_shift_fixed(rect ? shift : of.wrap_shift * one)
{
    if (!rect)
        return;
    m_left = rect->left >> 16;
    m_top = rect->top >> 16;
    m_right = rect->right >> 16;
    m_bottom = rect->bottom >> 16;
}

FixedPosition SampleArea::Wrapped(WrapKind kind, FixedPosition at) const
{
    const int64_t width = (m_right - m_left) * one, height = (m_bottom - m_top) * one;
    int64_t x = at.x - m_left * one, y = at.y - m_top * one;
    if (width <= 0 || height <= 0)
        return Clamped(at);
    if (kind == WrapKind::ShiftedRows)
        x -= repeats(y, height) * m_shift_fixed;
    else if (kind == WrapKind::ShiftedColumns)
        y -= repeats(x, width) * m_shift_fixed;
    return {rest_of(x, width) + m_left * one, rest_of(y, height) + m_top * one};
}

FixedPosition SampleArea::Clamped(FixedPosition at, int size) const
{
    const auto inside = [size](int64_t value, int low, int high) {
        return std::max(low * one, std::min(value, (high - size + 1) * one - 1));
    };
    return {inside(at.x, m_left, m_right), inside(at.y, m_top, m_bottom)};
}

FixedPosition SampleArea::FirstOf(const PictureRecord& of, Fixed x, Fixed y, int size) const
{
    const int64_t half = (size - 1) * one / 2;
    const FixedPosition first = {x - half, y - half};
    if (repeats_as_pattern(of))
        return Wrapped(of.wrap_kind, first);
    if (size == 2)
        return Clamped(first, size);
    // Larger squares may reach beyond the edge, which repeats: the outermost pixels count too.
    const FixedPosition corner = Clamped({x - one / 2, y - one / 2});
    return {std::min(corner.x, (m_right - 1) * one) - half + one / 2,
            std::min(corner.y, (m_bottom - 1) * one) - half + one / 2};
}

// Steps below or right of a shifted pattern land in the next repeat.
Point SampleArea::Neighbour(const PictureRecord& of, int x, int y, int h, int v) const
{
    int column = x + h, row = y + v;
    if (repeats_as_pattern(of)) {
        const int width = m_right - m_left, height = m_bottom - m_top;
        const int shift = int(m_shift_fixed >> 16);
        const bool below = row >= m_bottom, beside = column >= m_right;
        if (below && of.wrap_kind == WrapKind::ShiftedRows)
            column -= shift;
        if (beside && of.wrap_kind == WrapKind::ShiftedColumns)
            row -= shift;
        column = m_left + int(rest_of(column - m_left, std::max(width, 1)));
        row = m_top + int(rest_of(row - m_top, std::max(height, 1)));
    }
    return {int16_t(clamped(row, m_top, m_bottom - 1)), int16_t(clamped(column, m_left, m_right - 1))};
}

void wrap_pattern_point_fixed(Fixed& y, Fixed& x, const PictureRecord& within)
{
    if (!repeats_as_pattern(within))
        return;
    const FixedPosition at = SampleArea(within, nullptr, 0).Wrapped(within.wrap_kind, {x, y});
    x = Fixed(at.x);
    y = Fixed(at.y);
}

void wrap_or_clamp_point_in_rect(const PictureRecord& within, Fixed& x, Fixed& y, const TNxRect* rect, Fixed shift)
{
    const SampleArea area(within, rect, shift);
    const FixedPosition at = repeats_as_pattern(within) ? area.Wrapped(within.wrap_kind, {x, y}) : area.Clamped({x, y});
    x = Fixed(at.x);
    y = Fixed(at.y);
}
