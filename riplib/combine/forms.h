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

// The procedures that keep the destination's top byte. Null for methods that select nothing; the form with a
// transparent destination is empty.
const CombineFamily* canvas_family(int method, bool full_opacity);
CombineProc transparent_destination_procedure(int method);

// Shows a layer's transparency as grey.
void show_transparency_fully(uint32_t* destination, const uint32_t* source, int16_t count);
void show_transparency_partly(uint32_t* destination, const uint32_t* source, int16_t count);
