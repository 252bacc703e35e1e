#pragma once

#include "platform/toolbox/types.h"

#include <algorithm>

// Small questions about toolbox rectangles, beside those of the toolbox itself.

inline int rect_height(const Rect& rect)
{
    return rect.bottom - rect.top;
}

inline int rect_width(const Rect& rect)
{
    return rect.right - rect.left;
}

inline bool is_empty_rect(const Rect& rect)
{
    return rect.top >= rect.bottom || rect.left >= rect.right;
}

inline int16_t to_short(int value)
{
    return int16_t(std::clamp(value, -32768, 32767));
}

inline Rect moved_rect(const Rect& rect, int dh, int dv)
{
    return {to_short(rect.top + dv), to_short(rect.left + dh), to_short(rect.bottom + dv), to_short(rect.right + dh)};
}

// By so much on every side.
inline Rect widened_rect(const Rect& rect, int by)
{
    return {to_short(rect.top - by), to_short(rect.left - by), to_short(rect.bottom + by), to_short(rect.right + by)};
}

inline Rect united_rects(const Rect& a, const Rect& b)
{
    return {std::min(a.top, b.top), std::min(a.left, b.left), std::max(a.bottom, b.bottom), std::max(a.right, b.right)};
}

// The same for areas, of which an empty one adds nothing.
inline Rect united_areas(const Rect& a, const Rect& b)
{
    return is_empty_rect(b) ? a : is_empty_rect(a) ? b : united_rects(a, b);
}

// Empty when they do not meet; then its sides may have changed places.
inline Rect common_rect(const Rect& a, const Rect& b)
{
    return {std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom), std::min(a.right, b.right)};
}
