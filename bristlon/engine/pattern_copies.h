#pragma once

#include "bristlon/engine/state.h"

namespace bristlon
{

// Calls `visit(point, position)` for a dab and, in a document that continues beyond its edges, for its eight copies
// around. `position` is x and y in 16.16.
template <class Visit>
void for_pattern_copies(picture_record* layer, Point point, const Fixed* position, const Visit& visit)
{
    visit(point, position);
    const picture_record* whole = layer == context.stroke_layer() ? context.stroke_document() : layer;
    if (!whole || !whole->wrap_on)
        return;

    struct Step {
        int8_t across, down;
    };
    constexpr Step around[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    const bool columns_first = whole->wrap_kind == WrapKind::ShiftedColumns;
    for (const Step& step : around) {
        const int across = columns_first ? step.down : step.across;
        const int down = columns_first ? step.across : step.down;
        int h = across * whole->width, v = down * whole->height;
        if (whole->wrap_kind == WrapKind::ShiftedRows)
            h += down * whole->wrap_shift;
        else if (columns_first)
            v += across * whole->wrap_shift;
        if (int16_t(point.h + h) != point.h + h || int16_t(point.v + v) != point.v + v)
            continue; // farther than any dab reaches back
        const Fixed there[2] = {position[0] + h * 65536, position[1] + v * 65536};
        visit({int16_t(point.v + v), int16_t(point.h + h)}, there);
    }
}

} // namespace bristlon
