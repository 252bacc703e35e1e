#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/palettes.h"

#include <vector>

// All palettes together; single ones are in upcalls/palettes.h, what there is in palette_table.h.

// Start-up step: makes them and shows those that were shown last time.
bool load_classic_palettes();
void close_classic_palettes(); // at the end, while what they listen to is still there
void show_chosen_palettes();   // after the settings changed

void show_usual_palettes(); // as at the first start

// Meanwhile the painter works on something that needs these and no others; what was chosen comes back afterwards.
void show_only_palettes(std::vector<PaletteId> palettes);
void show_all_chosen_palettes();

// For menus and keys: one of which only the title is left opens, others come or go.
void switch_palette(PaletteId palette);

// A key for what the mouse points at in a palette; false: it is for the documents.
bool palette_key_down(const EventRecord& event);

// What changes of documents left to a quiet moment: new pictures in the lists.
void refresh_palettes_when_idle();
