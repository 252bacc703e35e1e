#pragma once

#include "bristlon/shared/random.h"
#include "bristlon/store/store_row.h"

#include <algorithm>

// How strongly each pixel of a run is painted. The methods differ in the formula, and in what they do with the
// result: paint over (weights of 15 bits) or add densities (amounts of 16 bits).

namespace bristlon
{

constexpr int longest_run = 960; // in a channel; 240 in pixels

// The selection of a pixel under the run, 0 to 255.
struct SelectionRow {
    explicit SelectionRow(const StoreRowRec& run)
        : under(run.under), inverse(run.selection == SelectionKind::ByInverseMask ? 0xFF : 0)
    {
    }
    uint32_t operator[](int i) const { return under[i] >> 24 ^ inverse; }

    const uint32_t* under;
    uint32_t inverse;
};

// Fills `out` with `plain(i)`, or with `selected(i, m)` where a selection limits the paint, and with `untouched`
// where the dab has no coverage or the selection no room. False when there is nothing to paint at all.
template <class Out, class Plain, class Selected>
bool weigh_run(const StoreRowRec& run, Out* out, Out untouched, const Plain& plain, const Selected& selected)
{
    if (run.count < 1)
        return false;
    const uint8_t* mask = run.mask;
    switch (run.selection) {
    case SelectionKind::None:
        for (int i = 0; i < run.count; ++i)
            out[i] = mask[i] ? Out(plain(i)) : untouched;
        return true;
    case SelectionKind::ByMask:
    case SelectionKind::ByInverseMask: {
        const SelectionRow selection(run);
        for (int i = 0; i < run.count; ++i) {
            const uint32_t m = selection[i];
            out[i] = mask[i] && m ? Out(selected(i, m)) : untouched;
        }
        return true;
    }
    }
    return false;
}

// Paper that shows through by the brush's grain strength: 255 everywhere at 0, the paper itself at 1.0.
inline uint32_t grain_weight(uint32_t grain, const BrushStateRec& state)
{
    return uint32_t(std::max(255 - int32_t(int64_t(255 - grain) * state.grain.value >> 16), 0));
}

// A narrow band of paper: 0 below it, 255 above it.
inline uint32_t band_weight(int32_t height)
{
    return uint32_t(std::clamp(8 * height, 0, 255));
}

// Weights; 0 leaves a pixel as it is.
inline bool flat_weights(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights)
{
    const uint32_t full = state.opacity.clamped >> 1, x257 = uint32_t(state.opacity.x257);
    return weigh_run<uint16_t>(
        run, weights, 0, [=](int) { return full; }, [=](int, uint32_t m) { return m * x257 >> 1; });
}

inline bool opacity_weights(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights)
{
    const uint32_t x16447 = uint32_t(state.opacity.x16447), x516 = uint32_t(state.opacity.x516);
    const uint8_t* mask = run.mask;
    return weigh_run<uint16_t>(
        run, weights, 0, [=](int i) { return (mask[i] * x16447 + 64) >> 7; },
        [=](int i, uint32_t m) { return (m * mask[i] * x516 + 512) >> 10; });
}

// The paper in the place of the mask.
inline bool flat_grain_weights(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights)
{
    const uint32_t x16447 = uint32_t(state.opacity.x16447), x516 = uint32_t(state.opacity.x516);
    const uint8_t* grain = run.grain;
    return weigh_run<uint16_t>(
        run, weights, 0, [=](int i) { return (grain[i] * x16447 + 64) >> 7; },
        [=](int i, uint32_t m) { return (m * grain[i] * x516 + 512) >> 10; });
}

inline bool grain_weights(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights)
{
    const uint32_t x516 = uint32_t(state.opacity.x516), x257 = uint32_t(state.opacity.x257);
    return weigh_run<uint16_t>(
        run, weights, 0, [&](int i) { return (grain_weight(run.grain[i], state) * run.mask[i] * x516 + 512) >> 10; },
        [&](int i, uint32_t m) { return grain_weight(run.grain[i], state) * m * run.mask[i] * x257 >> 17; });
}

// The band that the dab reaches over the paper, from 0 to 255.
inline bool grain_bands(const StoreRowRec& run, const BrushStateRec& state, uint16_t* bands)
{
    const uint32_t full = state.grain.clamped, x257 = uint32_t(state.grain.x257);
    return weigh_run<uint16_t>(
        run, bands, 0, [&](int i) { return band_weight(int32_t(run.mask[i] * full >> 16) - (run.grain[i] >> 3)); },
        [&](int i, uint32_t m) { return band_weight(int32_t(m * x257 * run.mask[i] >> 16) - (run.grain[i] >> 3)); });
}

inline bool grain_band_weights(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights)
{
    if (!grain_bands(run, state, weights))
        return false;
    for (int i = 0; i < run.count; ++i)
        weights[i] = uint16_t(weights[i] * uint32_t(state.opacity.x257) >> 1);
    return true;
}

// 1 where the dab is higher than the paper.
inline bool grain_threshold(const StoreRowRec& run, const BrushStateRec& state, uint16_t* reached)
{
    const uint32_t full = state.grain.clamped, x257 = uint32_t(state.grain.x257);
    return weigh_run<uint16_t>(
        run, reached, 0, [&](int i) { return run.mask[i] * full >> 13 >= run.grain[i]; },
        [&](int i, uint32_t m) { return m * x257 * run.mask[i] >> 13 >= run.grain[i]; });
}

// A light hand leaves less than one level of a pale colour at a time: which pixels get it changes from dab to dab.
inline uint32_t lot_of(const StoreRowRec& run, int i)
{
    return lot_at(run.x + i, run.y, run.lots);
}

// Amounts of density; `untouched_density` leaves a pixel as it is, which 0 does not.
constexpr int32_t untouched_density = -1;

inline bool density_amounts(const StoreRowRec& run, const BrushStateRec& state, int32_t* amounts)
{
    const uint32_t full = state.opacity.clamped, x258 = uint32_t(state.opacity.x258);
    return weigh_run<int32_t>(
        run, amounts, untouched_density, [&](int i) { return run.mask[i] * full * 257 >> 16; },
        [&](int i, uint32_t m) { return (m * run.mask[i] * x258 >> 8) & 0xFFFF; });
}

inline bool grain_density_amounts(const StoreRowRec& run, const BrushStateRec& state, int32_t* amounts)
{
    const uint32_t x258 = uint32_t(state.opacity.x258), x257 = uint32_t(state.opacity.x257);
    return weigh_run<int32_t>(
        run, amounts, untouched_density,
        [&](int i) { return (grain_weight(run.grain[i], state) * run.mask[i] * x258 >> 8) & 0xFFFF; },
        [&](int i, uint32_t m) { return grain_weight(run.grain[i], state) * m * run.mask[i] * x257 >> 16; });
}

// Turns bands into amounts.
inline void amounts_of_bands(const uint16_t* bands, int count, const BrushStateRec& state, int32_t* amounts)
{
    for (int i = 0; i < count; ++i)
        amounts[i] = bands[i] ? int32_t(bands[i] * uint32_t(state.opacity.x257) & 0xFFFF) : untouched_density;
}

inline bool grain_band_amounts(const StoreRowRec& run, const BrushStateRec& state, int32_t* amounts)
{
    uint16_t bands[longest_run];
    if (!grain_bands(run, state, bands))
        return false;
    amounts_of_bands(bands, run.count, state, amounts);
    return true;
}

// The band without a paper: the grain strength alone sets it.
inline bool band_amounts(const StoreRowRec& run, const BrushStateRec& state, int32_t* amounts)
{
    uint16_t bands[longest_run];
    const uint32_t full = state.grain.clamped, x257 = uint32_t(state.grain.x257);
    const bool any = weigh_run<uint16_t>(
        run, bands, 0, [&](int i) { return band_weight(int32_t(run.mask[i] * full >> 16)); },
        [&](int i, uint32_t m) { return band_weight(int32_t(m * run.mask[i] * x257 >> 16)); });
    if (any)
        amounts_of_bands(bands, run.count, state, amounts);
    return any;
}

} // namespace bristlon
