#pragma once

#include "tavolin/materials/fill_source.h"

// The Fill command: pours what `fill_source` tells over the selection, or over all of the layer or document. One undo
// step, recorded in scripts.

double fill_opacity(); // 0 to 1
void set_fill_opacity(double opacity);

void fill_selection();         // as it was done last
void fill_selection_command(); // asks for source and opacity
