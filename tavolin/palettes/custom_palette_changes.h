#pragma once

#include "platform/toolbox/menus.h"
#include "tavolin/palettes/custom_palettes.h"

// What the windows of custom palettes ask for.

// To another place, to another palette, or away when there is none below the mouse.
void move_custom_button(CustomPaletteData& from, size_t button, Point on_screen);

MenuHandle menu_of_custom_palette(const CustomPaletteData& palette);
