#pragma once

#include <cstdint>

// Which palettes are shown and where, kept under a name. The names stand in the menu Window > Arrange Palettes, behind
// its own commands.

void save_palette_layout();   // asks for the name; another layout of that name goes
void delete_palette_layout(); // asks which
bool has_palette_layouts();   // of the user's own

void build_palette_layouts_menu();                         // start-up step
bool choose_palette_layout(int16_t menu_id, int16_t item); // false: the item is no layout
