#pragma once

#include "tavolin/palettes/arrangement.h"
#include "tavolin/palettes/arrangement_records.h"

// The palettes on the screen, for those who move them. Places count from the corner of the main window's inside.

PaletteArrangement& palette_arrangement();
const PalettePlaces& palette_places(); // as they stand now
const PaletteSizes& palette_sizes();
RECT room_for_palettes();

// After a change of the arrangement.
void follow_arrangement(); // moves what has to move
void keep_arrangement();   // for the next start

// Of workspaces and saved layouts.
void use_arrangement(const StoredArrangement& stored);

// Stands title and content in such a place, wherever the arrangement has them.
void stand_palette(const PalettePlace& place);
void bring_palette_forward(PaletteId palette); // above all other palettes

PaletteId palette_of(HWND window); // by its title or its content
