#include "bristlon/engine/paper.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"

#include <algorithm>
#include <cstring>

namespace bristlon
{

namespace
{

constexpr uint8_t smooth_paper = 255;

const uint8_t* paper_map()
{
    return *context.paper_width > 0 && *context.paper_height > 0 ? *context.paper_grain : nullptr;
}

} // namespace

void update_paper_offset()
{
    if (variant().behavior_flags & BehaviorFlags::RandomGrainLookup) {
        *context.paper_offset_h = int16_t(random_u16() * *context.paper_width >> 16);
        *context.paper_offset_v = int16_t(random_u16() * *context.paper_height >> 16);
    } else {
        // A paper that lies farther right shows its left there, to dabs as to fills and effects.
        *context.paper_offset_h = int16_t(-*context.paper_position_h);
        *context.paper_offset_v = int16_t(-*context.paper_position_v);
    }
}

const uint8_t* paper_run(int h, int v, int count, uint8_t* scratch)
{
    const uint8_t* map = paper_map();
    if (!map) {
        std::memset(scratch, smooth_paper, size_t(count));
        return scratch;
    }
    const int width = *context.paper_width;
    const int row_bytes = *context.paper_row_bytes;
    const int row = wrapped(v + host.layer_origin_v(nullptr) + *context.paper_offset_v, *context.paper_height);
    const int column = wrapped(h + host.layer_origin_h(nullptr) + *context.paper_offset_h, width);
    const uint8_t* grain = map + ptrdiff_t(row) * row_bytes;
    if (column + count <= row_bytes) // rows repeat beyond the paper's width
        return grain + column;
    for (int done = 0, from = column; done < count; from = 0) {
        const int part = std::min(width - from, count - done);
        std::memcpy(scratch + done, grain + from, size_t(part));
        done += part;
    }
    return scratch;
}

uint8_t paper_grain_at(int h, int v)
{
    const uint8_t* map = paper_map();
    if (!map)
        return smooth_paper;
    return map[ptrdiff_t(wrapped(v, *context.paper_height)) * *context.paper_row_bytes +
               wrapped(h, *context.paper_width)];
}

} // namespace bristlon
