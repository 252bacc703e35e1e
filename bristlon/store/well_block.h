#pragma once

#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"

#include <algorithm>

namespace bristlon
{

inline bool lies_within(const Rect& area, const Rect& whole)
{
    return area.top >= whole.top && area.left >= whole.left && area.bottom <= whole.bottom && area.right <= whole.right;
}

// Reads a rectangle that may reach beyond `whole`, which the picture has: there, its nearest pixels go on.
// `read(v, h, count, row)` gets rows and columns of the picture; rows of `pixels` are `stride` apart.
template <class Read>
void read_block(const Rect& area, const Rect& whole, uint32_t* pixels, int stride, const Read& read)
{
    const int count = area.right - area.left;
    if (count <= 0 || whole.left >= whole.right || whole.top >= whole.bottom)
        return;
    const auto column = [&](int h) { return std::clamp<int>(h, whole.left, whole.right - 1); };
    const int first = column(area.left), last = column(area.right - 1);
    const int start = std::clamp(first - area.left, 0, count - 1);
    const int end = start + last - first + 1;
    for (int v = area.top; v < area.bottom; ++v, pixels += stride) {
        read(std::clamp<int>(v, whole.top, whole.bottom - 1), first, last - first + 1, pixels + start);
        std::fill(pixels, pixels + start, pixels[start]);
        std::fill(pixels + end, pixels + count, pixels[end - 1]);
    }
}

// The same for what the stroke paints on, whose document may go on as a pattern.
template <class Read>
void read_painted_block(const Rect& area, uint32_t* pixels, int stride, const Read& read)
{
    const PictureRecord& document = *context.stroke_document();
    const Point origin = painted_origin();
    const Rect whole = CanvasReach(*context.stroke_layer(), &document, origin).area();
    if (!document.wrap_on)
        return read_block(area, whole, pixels, stride, read);
    const auto read_part = [&](int v, int h, int count, uint32_t* row) {
        const int16_t top = int16_t(v - origin.v), left = int16_t(h - origin.h);
        read_block({top, left, int16_t(top + 1), int16_t(left + count)}, whole, row, stride, read);
    };
    for (int v = area.top; v < area.bottom; ++v, pixels += stride)
        read_pattern(document, v + origin.v, area.left + origin.h, area.right - area.left, pixels, read_part);
}

// Whether a dab changes anything of what the stroke paints on. In a pattern it does everywhere.
inline bool meets_target(const Rect& dab)
{
    const Rect whole = context.stroke_layer()->Whole();
    Rect shared;
    return context.stroke_document()->wrap_on || SectRect(&dab, &whole, &shared);
}

} // namespace bristlon
