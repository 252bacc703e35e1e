#pragma once

#include "bristlon/engine/state.h"
#include "bristlon/engine/wrapped_copies.h"

namespace bristlon
{

// Calls `visit(point, position)` for a dab and, in a document that continues beyond its edges, for its eight copies
// around. `position` is x and y in 16.16.
template <class Visit>
void for_pattern_copies(PictureRecord* layer, Point point, const Fixed* position, const Visit& visit)
{
    const PictureRecord* whole = layer == context.stroke_layer() ? context.stroke_document() : layer;
    for (const auto& [h, v] : WrappedCopies(whole)) {
        if (int16_t(point.h + h) != point.h + h || int16_t(point.v + v) != point.v + v)
            continue; // farther than any dab reaches back
        const Fixed there[2] = {position[0] + h * 65536, position[1] + v * 65536};
        visit({int16_t(point.v + v), int16_t(point.h + h)}, there);
    }
}

} // namespace bristlon
