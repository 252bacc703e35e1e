#include "bristlon/engine/state.h"
#include "bristlon/store/densities.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"
#include "riplib/tile.h"

#include <bit>

namespace bristlon
{

namespace
{

// Three densities of 10 bits.
struct WetCell {
    explicit WetCell(uint32_t cell)
        : red(int32_t(cell >> 20 & 0x3FF)), green(int32_t(cell >> 10 & 0x3FF)), blue(int32_t(cell & 0x3FF))
    {
    }
    int32_t red, green, blue;
};

// Compared without a sign: what fell below 0 becomes the highest density.
uint32_t pack_wet_densities(int32_t red, int32_t green, int32_t blue)
{
    const auto limited = [](int32_t density) { return std::min(uint32_t(density), 1023u); };
    return limited(red) << 20 | limited(green) << 10 | limited(blue);
}

// How strongly the paper takes wet paint: 256 on average, or everywhere without grain.
uint32_t wet_grain(uint8_t grain, const BrushStateRec& state)
{
    return uint16_t(((grain - 128) * state.grain.x257 + 0x10000) >> 8);
}

void add_water(const StoreRowRec& run)
{
    const float each = variant().wetness * 0.003921569f * variant().opacity;
    const float each_selected = variant().opacity * (variant().wetness * 0.000015379f);
    const SelectionRow selection(run);
    for (int i = 0; i < run.count; ++i) {
        if (!run.mask[i])
            continue;
        const float water = run.selection == SelectionKind::None ? float(run.mask[i]) * each
                                                                 : float(selection[i] * run.mask[i]) * each_selected;
        run.companion[i] = std::bit_cast<uint32_t>(std::bit_cast<float>(run.companion[i]) + water);
    }
}

// Lets `change(density, brush density, weight)` make the new densities, and adds water.
template <class Change>
void paint_wet(const StoreRowRec& run, const BrushStateRec& state, const Change& change)
{
    int32_t weights[tile_size];
    const uint32_t x257 = uint32_t(state.opacity.x257);
    const bool any = weigh_run<int32_t>(
        run, weights, -1, [&](int i) { return wet_grain(run.grain[i], state) * x257 * run.mask[i] >> 16 & 0xFFFF; },
        [&](int i, uint32_t m) {
            const uint64_t part = uint64_t(m) * wet_grain(run.grain[i], state) * x257 >> 16;
            return uint32_t(run.mask[i] * part * 257 >> 16) & 0xFFFF;
        });
    if (!any)
        return;
    const ColorDensities brush = Densities(state).Of(state.current_color);
    for (int i = 0; i < run.count; ++i) {
        if (weights[i] < 0)
            continue;
        const WetCell cell(run.dest[i]);
        run.dest[i] =
            pack_wet_densities(change(cell.red, brush.red, weights[i]), change(cell.green, brush.green, weights[i]),
                               change(cell.blue, brush.blue, weights[i]));
    }
    add_water(run);
}

uint32_t scaled_cell(uint32_t packed, uint32_t factor)
{
    const WetCell cell(packed);
    const auto scaled = [=](int32_t density) { return int32_t(factor * uint32_t(density) >> 16); };
    return pack_wet_densities(scaled(cell.red), scaled(cell.green), scaled(cell.blue));
}

} // namespace

void row_wet_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    paint_wet(run, state, [](int32_t density, int32_t paint, int32_t weight) {
        return density + int16_t((paint - density) * weight >> 8);
    });
}

void row_wet_diffuse_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    paint_wet(run, state,
              [](int32_t density, int32_t paint, int32_t weight) { return density + (paint * weight >> 8); });
}

void row_wet_remove_density(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    const uint32_t full = state.opacity.clamped;
    const bool any = weigh_run<int32_t>(
        run, amounts, untouched_density, [&](int i) { return run.mask[i] * full * 257 >> 16; },
        [&](int i, uint32_t m) { return uint32_t(uint64_t(m) * run.mask[i] * full >> 16); });
    for (int i = 0; any && i < run.count; ++i) {
        if (amounts[i] == untouched_density)
            continue;
        const uint32_t factor = uint32_t(0xFFFF - amounts[i]);
        run.dest[i] = scaled_cell(run.dest[i], factor);
        run.companion[i] = scaled_cell(run.companion[i], factor);
    }
}

} // namespace bristlon
