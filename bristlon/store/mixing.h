#pragma once

#include "bristlon/store/store_row.h"

// Moves the pixels of a run toward colours, by weights of 0 to 32767.

namespace bristlon
{

// How the last bits are rounded: four terms a pixel, 32 being a half.
using Rounding = const int16_t*;
extern const Rounding to_nearest;

// Terms for a run that let even the faintest paint add up to its own hue, the same whichever thread asks for them.
Rounding dithered(const StoreRowRec& run);
void restart_dither(); // with every stroke
void advance_dither(); // with every dab

// A seed for each dab, which also changes with every stroke: one may click many times on one spot. Recordings begin
// with stroke 0.
uint32_t lots_of_dab();
uint32_t stroke_number();
void set_stroke_number(uint32_t number);

// The colour bytes of the pixels; their top bytes stay.
void mix_pixels(uint32_t* pixels, const uint32_t* colors, const uint16_t* weights, Rounding rounding, int count);

// Pixels of a layer: paint also makes them less transparent.
void mix_layer_pixels(uint32_t* pixels, const uint32_t* colors, uint16_t* weights, Rounding rounding, int count);

// Either, by what the stroke paints on.
void mix_run(const StoreRowRec& run, const BrushStateRec& state, const uint32_t* colors, uint16_t* weights,
             Rounding rounding = to_nearest);
void mix_run(const StoreRowRec& run, const BrushStateRec& state, uint32_t color, uint16_t* weights,
             Rounding rounding = to_nearest);

// From a to b by a share of 0 to 1, where both are pixels of a layer: colours count by how much paint there is.
uint32_t mix_paints(uint32_t a, uint32_t b, float share);

// Moves a pixel of a layer toward what a brush smears there, by 0 to 65536: as it looks on white, with its
// transparency. Where that is kept, the colour counts by how much paint there is.
uint32_t smear_pixel(uint32_t pixel, uint32_t paint, int32_t amount, bool keeps_transparency);

} // namespace bristlon
