#pragma once

#include "tavolin/interface/palette_item.h"

#include <span>

// Palettes that are a list with a row of buttons below it; the one for the palette's menu stands at the right.
struct ListPaletteItems {
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::span<PaletteItem* const> buttons;
    PaletteItem* menu_button;
};

// In a palette of that size. `button_size` is unscaled.
void arrange_list_palette(const ListPaletteItems& items, int button_size, int width, int height);
