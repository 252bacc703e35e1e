#pragma once

#include "tavolin/interface/palette_item.h"

#include <span>

// Palettes that are a list, perhaps with a row of buttons below it.
struct ListPaletteItems {
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::span<PaletteItem* const> buttons;
};

// In a palette of that size. `button_size` is unscaled.
void arrange_list_palette(const ListPaletteItems& items, int button_size, int width, int height);
