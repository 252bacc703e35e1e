#pragma once

#include "riplib/combine.h"

// How the transparencies of source and destination take part, in the order of every family's table.
enum CombineForm {
    form_flat,
    form_transparent_destination,
    form_norm,
    form_inv,
    form_flat_inverted,
    form_norm_inverted,
    form_inv_inverted,
    form_flat_ignored,
    form_norm_ignored,
    form_inv_ignored,
    form_count
};

struct CombineFamily {
    CombineProc procedures[form_count];
};

// Composite methods as layers store them. Missing numbers select nothing.
enum CombineMethod {
    method_normal_0 = 0,
    method_density_multiply = 1,
    method_colour_hls = 2,
    method_invert = 3,
    method_multiply_4 = 4,
    method_lighten_luminance = 5,
    method_lightness_to_hue = 6,
    method_normal = 8,
    method_dissolve = 9,
    method_multiply = 11,
    method_screen = 12,
    method_overlay = 13,
    method_soft_light = 14,
    method_hard_light = 15,
    method_darken = 17,
    method_lighten = 18,
    method_difference = 19,
    method_hue = 21,
    method_saturation = 22,
    method_colour = 23,
    method_value = 24,
    method_density_blend = 25,
    method_count = 26
};

// The procedures that keep the destination's top byte. Null for methods that select nothing; the form with a
// transparent destination is empty.
const CombineFamily* canvas_family(int method, bool full_opacity);
CombineProc transparent_destination_procedure(int method);

// Shows a layer's transparency as grey.
void show_transparency_fully(uint32_t* destination, const uint32_t* source, int16_t count);
void show_transparency_partly(uint32_t* destination, const uint32_t* source, int16_t count);
