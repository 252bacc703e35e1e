#pragma once

#include "bristlon/host/picture.h"
#include "platform/toolbox/types.h"

#include <algorithm>

namespace bristlon
{

// The part of a picture that brushes take up paint from, in its own pixels. A layer reaches a little beyond its
// document: there it is clear, and nobody sees that. What touches down there takes up the nearest paint.
inline Rect canvas_reach(const picture_record& target, const picture_record* document)
{
    const Rect whole = target.Whole();
    if (!document || document == &target)
        return whole;
    const int top = -target.origin_v, left = -target.origin_h;
    const Rect seen = {int16_t(std::max(top, 0)), int16_t(std::max(left, 0)),
                       int16_t(std::min<int>(top + document->height, whole.bottom)),
                       int16_t(std::min<int>(left + document->width, whole.right))};
    return seen.top < seen.bottom && seen.left < seen.right ? seen : whole;
}

inline Point nearest_in(const Rect& area, Point where)
{
    return {std::clamp<int16_t>(where.v, area.top, int16_t(area.bottom - 1)),
            std::clamp<int16_t>(where.h, area.left, int16_t(area.right - 1))};
}

// The same between pixels, up to the middle of the outermost.
inline void move_into(const Rect& area, Fixed& x, Fixed& y)
{
    constexpr int64_t half = 0x8000;
    x = Fixed(std::clamp<int64_t>(x, area.left * 65536 + half, area.right * 65536 - half));
    y = Fixed(std::clamp<int64_t>(y, area.top * 65536 + half, area.bottom * 65536 - half));
}

} // namespace bristlon
