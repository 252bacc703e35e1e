#pragma once

#include "bristlon/host/brush_state.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace bristlon
{

// What the dynamic brushes do to a single cell. An amount of 65536 gives all of the new value, 0 leaves the cell as
// it is; what is beyond these ends counts as the end.

constexpr int32_t full_amount = 65536;

constexpr int32_t moved_toward(int32_t from, int32_t to, int32_t amount)
{
    return from + int32_t(((int64_t(to) - from) * amount + 0x8000) >> 16);
}

// What is changed when a part of what is left changes again and again. Below 1, `times` shares a change out.
inline float changed_part(float part, float times)
{
    return times == 1 ? part : 1 - std::pow(1 - std::clamp(part, 0.0f, 1.0f), times);
}

// A byte and a number of 0 to 255: the weight of a selection.
constexpr int32_t weighed_by_byte(int32_t amount, int32_t byte)
{
    return int32_t(int64_t(amount) * byte / 255);
}

// A channel, a mask, or one byte of a pixel moves toward the colour's lowest byte.
constexpr uint8_t lerp_byte(uint32_t color, uint8_t byte, int32_t amount)
{
    return uint8_t(moved_toward(byte, int32_t(color & 0xFF), std::clamp(amount, 0, full_amount)));
}

// Colour. On a layer whose transparency is painted, the paint also makes it less transparent. Elsewhere the top byte
// stays; where it is the selection, `by_own_byte` says how it limits the paint.
uint32_t deposit_pixel(uint32_t color, uint32_t pixel, int32_t amount, bool paints_transparency,
                       SelectionKind by_own_byte);

// The same on any transparent pixel; a clear one takes exactly the colour.
uint32_t mix_paint_transparent(uint32_t color, uint32_t pixel, int32_t amount);

// Impasto: raises or lowers the depth, and smooths it toward `level` where the dab type and the brush do that.
uint32_t deposit_depth(uint32_t level, uint32_t depth, int32_t amount, const BrushStateRec& state);

// Watercolour: three densities of 10 bits, and the water that carries them.
uint32_t add_wet_density(uint32_t color, int32_t amount, uint32_t cell, const BrushStateRec& state);
float add_wetness(float water, float wetness, int32_t amount);

// The same for a wash of which a place takes only so much (in full amounts): from there on it gets little more. Another
// colour still finds its place.
uint32_t add_wash_density(uint32_t color, int32_t amount, uint32_t cell, float enough, const BrushStateRec& state);
float add_wash_water(float water, float wetness, int32_t amount, float enough);

} // namespace bristlon
