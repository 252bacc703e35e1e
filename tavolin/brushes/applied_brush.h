#pragma once

#include "bristlon/host/brush_variant.h"

// Makes the current variant effective after it was exchanged: captured dab, clone type, controls, engine and
// dab. `light` only refreshes the controls and shows the progress of the dab.
int16_t apply_current_variant(bool light);

// The same after another brush was chosen: it brings colours that were saved with it, and its clone points are to be
// set anew.
int16_t apply_chosen_variant(bool light);

// The size that the size controls show.
void show_brush_size(float radius);
