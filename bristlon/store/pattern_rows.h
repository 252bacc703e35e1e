#pragma once

#include "bristlon/host/canvas_reach.h"

#include <algorithm>

namespace bristlon
{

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

} // namespace bristlon
