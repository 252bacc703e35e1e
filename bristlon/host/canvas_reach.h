#pragma once

#include "bristlon/host/picture.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/types.h"

#include <algorithm>

namespace bristlon
{

// A pattern goes on beyond its edges. The pixel that it shows at any place.
inline Point place_in_pattern(const PictureRecord& pattern, int h, int v)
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
template <class Value, class Read>
void read_pattern(const PictureRecord& pattern, int v, int h, int count, Value* pixels, const Read& read)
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
    CanvasReach(const PictureRecord& target, const PictureRecord* document, Point origin)
        : m_area(SeenPart(target, document, origin)),
          m_is_layer(document && document != &target),
          m_origin(m_is_layer ? origin : Point{}),
          m_pattern(document && document->wrap_on ? document : nullptr)
    {
    }

    const Rect& area() const { return m_area; }

    // Into the pattern, if there is one.
    Point Repeated(Point where) const
    {
        if (!m_pattern)
            return where;
        const Point there = place_in_pattern(*m_pattern, where.h + m_origin.h, where.v + m_origin.v);
        return {int16_t(there.v - m_origin.v), int16_t(there.h - m_origin.h)};
    }

    Point Nearest(Point where) const
    {
        where = Repeated(where);
        return {std::clamp<int16_t>(where.v, m_area.top, int16_t(m_area.bottom - 1)),
                std::clamp<int16_t>(where.h, m_area.left, int16_t(m_area.right - 1))};
    }

    // The same between pixels, on a layer up to the middle of the outermost: a document knows what lies beside them.
    void MoveInto(Fixed& x, Fixed& y) const
    {
        const Point from = {int16_t(y >> 16), int16_t(x >> 16)}, to = Repeated(from);
        x += (to.h - from.h) * 65536;
        y += (to.v - from.v) * 65536;
        if (!m_is_layer)
            return;
        constexpr int64_t half = 0x8000;
        x = Fixed(std::clamp<int64_t>(x, m_area.left * 65536 + half, m_area.right * 65536 - half));
        y = Fixed(std::clamp<int64_t>(y, m_area.top * 65536 + half, m_area.bottom * 65536 - half));
    }

private:
    static Rect SeenPart(const PictureRecord& target, const PictureRecord* document, Point origin)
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

    const Rect m_area;
    const bool m_is_layer;
    const Point m_origin;
    const PictureRecord* const m_pattern; // the document, when it is one
};

} // namespace bristlon
