#include "bristlon/store/mixing.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/weights.h"

#include "bristlon/engine/state.h"
#include "platform/drawing/vectors.h"
#include "riplib/tile.h"

namespace bristlon
{

namespace
{

// Mixes toward the source. The variant may let source pixels paint less that are transparent or not selected (flat
// paint: not at all), and may copy the selection: on a layer, what is not selected stays clear.
void mix_toward_source(const StoreRowRec& run, const BrushStateRec& state, uint16_t* weights, bool flat = false)
{
    const uint8_t flags = variant().clone_flags;
    const bool copies = flags & CloneFlags::CloneCopySourceSelection, on_layer = !paints_document();
    if (flags & CloneFlags::CloneObeySourceSelection || (copies && on_layer))
        for (int i = 0; i < run.count; ++i) {
            const uint32_t transparency = run.source[i] >> 24;
            weights[i] =
                uint16_t(flat ? (transparency < 128 ? weights[i] : 0) : (255 - transparency) * weights[i] / 255);
        }
    const Rounding rounding = flat ? to_nearest : dithered(run);
    if (!copies || on_layer)
        return mix_run(run, state, run.source, weights, rounding);

    mix_pixels(run.dest, run.source, weights, rounding, run.count);
    for (int i = 0; i < run.count; ++i)
        if (weights[i])
            run.dest[i] = (run.dest[i] & 0xFFFFFF) | (std::min(run.dest[i], run.source[i]) & 0xFF000000);
}

} // namespace

void row_flat_overwrite(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (flat_weights(run, state, weights))
        mix_run(run, state, state.current_color, weights);
}

void row_flat_overwrite_source(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    const uint32_t full = state.opacity.clamped >> 1, x16447 = uint32_t(state.opacity.x16447);
    const bool any = weigh_run<uint16_t>(
        run, weights, 0, [=](int) { return full; }, [=](int, uint32_t m) { return (m * x16447 + 64) >> 7; });
    if (any)
        mix_toward_source(run, state, weights, true);
}

[[FOR_WIDE_VECTORS]] void row_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (opacity_weights(run, state, weights))
        mix_run(run, state, state.current_color, weights, dithered(run));
}

void row_opacity_source(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (opacity_weights(run, state, weights))
        mix_toward_source(run, state, weights);
}

void row_erase_to_paper(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    uint32_t paper[tile_size];
    if (!opacity_weights(run, state, weights))
        return;
    std::fill_n(paper, run.count, state.paper_color);
    mix_pixels(run.dest, paper, weights, dithered(run), run.count);
}

void row_grain_flat_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (flat_grain_weights(run, state, weights))
        mix_run(run, state, state.current_color, weights, dithered(run));
}

void row_grain_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (grain_weights(run, state, weights))
        mix_run(run, state, state.current_color, weights, dithered(run));
}

void row_grain_opacity_source(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (grain_weights(run, state, weights))
        mix_toward_source(run, state, weights);
}

void row_grain_bandpass_opacity(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (grain_band_weights(run, state, weights))
        mix_run(run, state, state.current_color, weights, dithered(run));
}

void row_grain_bandpass_opacity_source(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    if (grain_band_weights(run, state, weights))
        mix_toward_source(run, state, weights);
}

void row_grain_threshold_overwrite(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t reached[tile_size];
    if (!grain_threshold(run, state, reached))
        return;
    const uint32_t kept = state.transparency_mode ? 0 : 0xFF000000;
    for (int i = 0; i < run.count; ++i)
        if (reached[i])
            run.dest[i] = (run.dest[i] & kept) | (state.current_color & 0xFFFFFF);
}

void row_mask_colorize(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    uint32_t colors[tile_size];
    if (!state.colorize_table || !opacity_weights(run, state, weights))
        return;
    for (int i = 0; i < run.count; ++i)
        colors[i] = state.colorize_table[run.dest[i] >> 24];
    mix_pixels(run.dest, colors, weights, dithered(run), run.count);
}

void row_grain_colorize(const StoreRowRec& run, const BrushStateRec& state)
{
    uint16_t weights[tile_size];
    uint32_t colors[tile_size];
    if (!state.colorize_table || !opacity_weights(run, state, weights))
        return;
    for (int i = 0; i < run.count; ++i)
        colors[i] = state.colorize_table[run.grain[i]];
    mix_run(run, state, colors, weights, dithered(run));
}

} // namespace bristlon
