#pragma once

#include "platform/toolbox/types.h"

#include <algorithm>
#include <cstdint>

struct LongPoint {
    int32_t v, h;
};

// A rectangle of 32-bit coordinates; bottom and right lie inside. The empty one grows to exactly what it is given.
struct LongRect {
    int32_t top = INT32_MAX;
    int32_t left = INT32_MAX;
    int32_t bottom = -INT32_MAX;
    int32_t right = -INT32_MAX;

    friend bool operator==(const LongRect&, const LongRect&) = default;
};

inline void long_rect_set_empty(LongRect& rect)
{
    rect = {};
}

// Grows `into` by `rect`.
inline void long_rect_union(const LongRect& rect, LongRect& into)
{
    into = {std::min(into.top, rect.top), std::min(into.left, rect.left), std::max(into.bottom, rect.bottom),
            std::max(into.right, rect.right)};
}

inline void long_rect_include_point(LongPoint point, LongRect& rect)
{
    long_rect_union({point.v, point.h, point.v, point.h}, rect);
}

inline bool long_rect_contains(const LongRect& inner, const LongRect& outer)
{
    return inner.top >= outer.top && inner.bottom <= outer.bottom && inner.left >= outer.left &&
           inner.right <= outer.right;
}

inline bool long_rect_contains_point(LongPoint point, const LongRect& rect)
{
    return long_rect_contains({point.v, point.h, point.v, point.h}, rect);
}

// Long rectangles that share only an edge overlap; toolbox rectangles do not.
inline bool long_rects_disjoint(const LongRect& a, const LongRect& b)
{
    return a.bottom < b.top || a.right < b.left || a.top > b.bottom || a.left > b.right;
}

inline bool rects_disjoint(const Rect& a, const Rect& b)
{
    return a.right <= b.left || a.left >= b.right || a.bottom <= b.top || a.top >= b.bottom;
}
