#pragma once

#include "tavolin/palettes/palettes.h"

// Shows a hidden palette, hides a shown one.
void switch_palette(ClassicPalette palette);
void switch_all_palettes();
