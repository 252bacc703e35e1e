#pragma once

#include "bristlon/store/store_row.h"

// The pixel formulas of the methods, one a run.

namespace bristlon
{

// Cover: mix the picture toward a colour, or toward the source's pixels.
void row_flat_overwrite(const StoreRowRec& run, const BrushStateRec& state);
void row_flat_overwrite_source(const StoreRowRec& run, const BrushStateRec& state);
void row_opacity(const StoreRowRec& run, const BrushStateRec& state);
void row_opacity_source(const StoreRowRec& run, const BrushStateRec& state);
void row_erase_to_paper(const StoreRowRec& run, const BrushStateRec& state);

// The same as the paper lets them.
void row_grain_flat_opacity(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_opacity(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_opacity_source(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_bandpass_opacity(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_bandpass_opacity_source(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_threshold_overwrite(const StoreRowRec& run, const BrushStateRec& state);

// Colours of a ramp between the two brush colours, by the selection or by the paper.
void row_mask_colorize(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_colorize(const StoreRowRec& run, const BrushStateRec& state);

// Add or scale optical densities, like ink.
void row_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_pen_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_grain_threshold_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_remove_density(const StoreRowRec& run, const BrushStateRec& state);
void row_increase_density(const StoreRowRec& run, const BrushStateRec& state);

// The wet layer of watercolour: densities of 10 bits, and water.
void row_wet_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_wet_remove_density(const StoreRowRec& run, const BrushStateRec& state);
void row_wet_diffuse_subtractive(const StoreRowRec& run, const BrushStateRec& state);

// The digital wet layer: colour and coverage.
void row_digital_wet_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_mixing_wash(const StoreRowRec& run, const BrushStateRec& state); // into what was wet before
void row_digital_wet_remove_density(const StoreRowRec& run, const BrushStateRec& state);
void row_digital_wet_diffuse_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void row_marker_opacity(const StoreRowRec& run, const BrushStateRec& state);

// One byte a pixel: a channel, a mask, or the top bytes of the picture.
void channel_opacity(const StoreRowRec& run, const BrushStateRec& state);
void channel_flat_overwrite(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_opacity(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_bandpass_opacity(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_threshold_overwrite(const StoreRowRec& run, const BrushStateRec& state);
void channel_linoleum(const StoreRowRec& run, const BrushStateRec& state);
void channel_erase(const StoreRowRec& run, const BrushStateRec& state);
void channel_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_pen_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void channel_bandpass_subtractive(const StoreRowRec& run, const BrushStateRec& state);
void channel_grain_threshold_subtractive(const StoreRowRec& run, const BrushStateRec& state);

// Impasto depth.
void level_pen(const StoreRowRec& run, const BrushStateRec& state);
void level_pen_limit(const StoreRowRec& run, const BrushStateRec& state);
void level_pen_grain(const StoreRowRec& run, const BrushStateRec& state);
void level_original_lum(const StoreRowRec& run, const BrushStateRec& state);
void level_weaving(const StoreRowRec& run, const BrushStateRec& state);
void level_toward_well(const StoreRowRec& run, const BrushStateRec& state);

} // namespace bristlon
