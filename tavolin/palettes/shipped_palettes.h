#pragma once

#include "tavolin/palettes/palette_table.h"

// The palettes that every painter has.
std::vector<PaletteDescription> shipped_palettes();
