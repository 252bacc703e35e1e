#pragma once

#include "tavolin/upcalls/palettes.h"

// Shows a hidden palette, hides a shown one.
void switch_palette(PaletteId palette);
void switch_all_palettes();
