#include "bristlon/store/densities.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"
#include "riplib/tile.h"

namespace bristlon
{

namespace
{

constexpr uint32_t colors_of(uint32_t pixel)
{
    return pixel & 0xFFFFFF;
}

// A layer's pixel whose colours on white become `change(color)`, under paint of a coverage of 1 to 255.
template <class Change>
uint32_t changed_over_white(uint32_t pixel, int32_t coverage, const Change& change)
{
    const OverWhite seen = split_pixel_over_white(pixel);
    const uint32_t color = change(pack_pixel(0, seen.red, seen.green, seen.blue));
    return encode_over_white(
        {transparency_under_paint(seen.transparency, coverage), red_of(color), green_of(color), blue_of(color)});
}

// Adds the brush's densities to the picture's, by 16-bit amounts.
void add_densities(const StoreRowRec& run, const BrushStateRec& state, const int32_t* amounts)
{
    const Densities densities(state);
    const ColorDensities brush = densities.Of(state.current_color);
    for (int i = 0; i < run.count; ++i) {
        const int32_t amount = amounts[i];
        if (amount == untouched_density)
            continue;
        const int64_t lot = lot_of(run, i) >> 16;
        const auto add = [&](uint32_t color) {
            return densities.Changed(color, brush, [=](int32_t below, int32_t paint) {
                return below + int32_t((int64_t(paint) * amount + lot) >> 16);
            });
        };
        uint32_t& pixel = run.dest[i];
        if (!state.transparency_mode)
            pixel = (pixel & 0xFF000000) | add(colors_of(pixel));
        else if (amount >> 8)
            pixel = changed_over_white(pixel, amount >> 8, add);
    }
}

// Multiplies the picture's densities by factor(amount) / 2^shift.
template <class Factor>
void scale_densities(const StoreRowRec& run, const BrushStateRec& state, int shift, const Factor& factor)
{
    int32_t amounts[tile_size];
    const uint32_t full = state.opacity.clamped;
    const bool any = weigh_run<int32_t>(
        run, amounts, untouched_density, [&](int i) { return run.mask[i] * full * 257 >> 16; },
        [&](int i, uint32_t m) { return uint32_t(uint64_t(m) * run.mask[i] * full >> 16); });
    if (!any)
        return;
    const Densities densities(state);
    for (int i = 0; i < run.count; ++i) {
        if (amounts[i] == untouched_density)
            continue;
        const int64_t by = factor(amounts[i]), lot = lot_of(run, i) >> (32 - shift);
        run.dest[i] = (run.dest[i] & 0xFF000000) | densities.Changed(run.dest[i], {}, [=](int32_t density, int32_t) {
            return int32_t((density * by + lot) >> shift);
        });
    }
}

} // namespace

void row_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    if (density_amounts(run, state, amounts))
        add_densities(run, state, amounts);
}

void row_grain_pen_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    if (grain_density_amounts(run, state, amounts))
        add_densities(run, state, amounts);
}

void row_grain_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    if (grain_band_amounts(run, state, amounts))
        add_densities(run, state, amounts);
}

void row_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    int32_t amounts[tile_size];
    if (band_amounts(run, state, amounts))
        add_densities(run, state, amounts);
}

void row_grain_threshold_subtractive(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t reached[tile_size];
    if (!grain_threshold(run, state, reached))
        return;
    constexpr int32_t opaque = 255;
    const Densities densities(state);
    const ColorDensities full = densities.Of(state.current_color);
    const auto part = [&](int32_t density) { return int32_t(int64_t(density) * state.opacity.clamped >> 16); };
    const ColorDensities brush = {part(full.red), part(full.green), part(full.blue)};
    const auto add = [&](uint32_t color) {
        return densities.Changed(color, brush, [](int32_t below, int32_t paint) { return below + paint; });
    };
    for (int i = 0; i < run.count; ++i) {
        uint32_t& pixel = run.dest[i];
        if (reached[i])
            pixel = state.transparency_mode ? changed_over_white(pixel, opaque, add)
                                            : (pixel & 0xFF000000) | add(colors_of(pixel));
    }
}

void row_remove_density(const StoreRowRec& run, const BrushStateRec& state)
{
    scale_densities(run, state, 16, [](int32_t amount) { return 0xFFFF - amount; });
}

void row_increase_density(const StoreRowRec& run, const BrushStateRec& state)
{
    scale_densities(run, state, 15, [](int32_t amount) { return 0x8000 + (amount >> 1); });
}

} // namespace bristlon
