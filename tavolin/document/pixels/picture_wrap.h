#pragma once

#include "bristlon/host/picture.h"
#include "nxcore/geometry/rect.h"

// How positions outside a picture find a pixel: patterns go on, all others repeat their edge.

// A picture that goes on beyond its edges in a way that is known.
inline bool repeats_as_pattern(const PictureRecord& of)
{
    return of.wrap_on && of.width > 0 && of.height > 0 && of.wrap_kind >= WrapKind::Plain &&
           of.wrap_kind <= WrapKind::ShiftedColumns;
}

struct FixedPosition {
    int64_t x, y; // 16.16
};

// The part of a picture that samples stay in: all of it, or a rectangle.
class SampleArea
{
public:
    // `rect` is 16.16, as is `shift`, which with a rectangle replaces the pattern's own.
    SampleArea(const PictureRecord& of, const TNxRect* rect, Fixed shift);

    // The first of the `size` x `size` pixels around a position.
    FixedPosition FirstOf(const PictureRecord& of, Fixed x, Fixed y, int size) const;

    bool Holds(int x, int y, int size) const
    {
        return x >= m_left && y >= m_top && x + size <= m_right && y + size <= m_bottom;
    }

    // The pixel (h, v) steps from one inside.
    Point Neighbour(const PictureRecord& of, int x, int y, int h, int v) const;

    // Into the area: where the pattern goes on, or to the nearest edge.
    FixedPosition Wrapped(WrapKind kind, FixedPosition at) const;
    FixedPosition Clamped(FixedPosition at, int size = 1) const; // leaves room for so many pixels

private:
    int m_left, m_top, m_right, m_bottom; // pixels
    int64_t m_shift_fixed;
};
