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
    const picture_record& target = *context.stroke_layer();
    const picture_record* const document = context.stroke_document();
    const CanvasReach reach(target, document, painted_origin());
    if (!document->wrap_on)
        return read_block(area, reach.area(), pixels, stride, read);
    for (int16_t v = area.top; v < area.bottom; ++v, pixels += stride)
        for (int16_t h = area.left, end = h; h < area.right; h = end) {
            const Point first = reach.Nearest({v, h});
            const auto goes_on = [&](int16_t column) {
                return reach.Nearest({v, column}) == Point{first.v, int16_t(first.h + column - h)};
            };
            for (++end; end < area.right && goes_on(end);)
                ++end;
            read(first.v, first.h, end - h, pixels + (h - area.left));
        }
}

// Whether a dab changes anything of what the stroke paints on. In a pattern it does everywhere.
inline bool meets_target(const Rect& dab)
{
    const Rect whole = context.stroke_layer()->Whole();
    Rect shared;
    return context.stroke_document()->wrap_on || SectRect(&dab, &whole, &shared);
}

} // namespace bristlon
