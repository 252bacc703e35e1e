#pragma once

#include "bristlon/host/picture.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/types.h"

#include <algorithm>

namespace bristlon
{

// A pattern goes on beyond its edges. The pixel that it shows at any place.
inline Point place_in_pattern(const picture_record& pattern, int h, int v)
{
    const auto repeats = [](int place, int size) { return (place - wrapped(place, size)) / size; };
    if (pattern.wrap_kind == WrapKind::ShiftedRows)
        h -= repeats(v, pattern.height) * pattern.wrap_shift;
    else if (pattern.wrap_kind == WrapKind::ShiftedColumns)
        v -= repeats(h, pattern.width) * pattern.wrap_shift;
    return {int16_t(wrapped(v, pattern.height)), int16_t(wrapped(h, pattern.width))};
}

// A run of a pattern, which `read(v, h, count, pixels)` reads in parts; past the right edge it goes on in a row above
// when its columns are shifted.
template <class Read>
void read_pattern(const picture_record& pattern, int v, int h, int count, uint32_t* pixels, const Read& read)
{
    const int row_step = pattern.wrap_kind == WrapKind::ShiftedColumns ? pattern.wrap_shift : 0;
    const Point first = place_in_pattern(pattern, h, v);
    v = first.v;
    for (h = first.h; count > 0; h = 0, v = wrapped(v - row_step, pattern.height)) {
        const int part = std::min(pattern.width - h, count);
        read(v, h, part, pixels);
        pixels += part;
        count -= part;
    }
}

// Where brushes take up paint from a picture, in its own pixels. A layer reaches a little beyond its document: there it
// is clear, and nobody sees that. What touches down there takes up the nearest paint, or, in a document that goes on as
// a pattern, what that shows there.
class CanvasReach
{
public:
    // `origin`: where the target's pixels, or those of its mask, begin in the document.
    CanvasReach(const picture_record& target, const picture_record* document, Point origin)
        : area_(SeenPart(target, document, origin)),
          is_layer_(document && document != &target),
          origin_(is_layer_ ? origin : Point{}),
          pattern_(document && document->wrap_on ? document : nullptr)
    {
    }

    const Rect& area() const { return area_; }

    // Into the pattern, if there is one.
    Point Repeated(Point where) const
    {
        if (!pattern_)
            return where;
        const Point there = place_in_pattern(*pattern_, where.h + origin_.h, where.v + origin_.v);
        return {int16_t(there.v - origin_.v), int16_t(there.h - origin_.h)};
    }

    Point Nearest(Point where) const
    {
        where = Repeated(where);
        return {std::clamp<int16_t>(where.v, area_.top, int16_t(area_.bottom - 1)),
                std::clamp<int16_t>(where.h, area_.left, int16_t(area_.right - 1))};
    }

    // The same between pixels, on a layer up to the middle of the outermost: a document knows what lies beside them.
    void MoveInto(Fixed& x, Fixed& y) const
    {
        const Point from = {int16_t(y >> 16), int16_t(x >> 16)}, to = Repeated(from);
        x += (to.h - from.h) * 65536;
        y += (to.v - from.v) * 65536;
        if (!is_layer_)
            return;
        constexpr int64_t half = 0x8000;
        x = Fixed(std::clamp<int64_t>(x, area_.left * 65536 + half, area_.right * 65536 - half));
        y = Fixed(std::clamp<int64_t>(y, area_.top * 65536 + half, area_.bottom * 65536 - half));
    }

private:
    static Rect SeenPart(const picture_record& target, const picture_record* document, Point origin)
    {
        const Rect whole = target.Whole();
        if (!document || document == &target)
            return whole;
        const int top = -origin.v, left = -origin.h;
        const Rect seen = {int16_t(std::max(top, 0)), int16_t(std::max(left, 0)),
                           int16_t(std::min<int>(top + document->height, whole.bottom)),
                           int16_t(std::min<int>(left + document->width, whole.right))};
        return seen.top < seen.bottom && seen.left < seen.right ? seen : whole;
    }

    const Rect area_;
    const bool is_layer_;
    const Point origin_;
    const picture_record* const pattern_; // the document, when it is one
};

} // namespace bristlon
