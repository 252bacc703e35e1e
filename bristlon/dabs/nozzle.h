#pragma once

#include "bristlon/host/stroke.h"

namespace bristlon
{

// The next cell of a rank, instead of one chosen by a value.
constexpr Fixed next_in_rank = INT32_MIN;

// Which picture of the image hose a dab lays, and how.
struct HoseChoice {
    Fixed ranks[3] = {}; // 0 to 0xFFFF, or `next_in_rank`
    uint16_t angle = 0;  // 65536ths of a turn
    Fixed scale = 0x10000;
};

// Lays the chosen cell with its middle at `position`. With `advance` sequential ranks go on to their next cell. False
// when nothing was drawn; else `covered` is the area of the target.
bool nozzle_dab(PictureRecord* target, const Fixed* position, const HoseChoice& choice,
                const StructuredCloneParams& hose, bool advance, Rect* covered);

} // namespace bristlon
