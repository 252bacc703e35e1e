#pragma once

#include "tavolin/interface/button_item.h"

// The menus of palettes, by the kind of the palette (see get_palette_menu). A menu opens from its button, and where the
// right mouse button is pressed in the palette.
enum PaletteKind : int16_t { kNoPaletteMenu = 0, kColoursMenu = 17, kPapersMenu = 18, kLayersMenu = 28 };

void open_palette_menu(int16_t kind, Point screen_point);

class PaletteMenuButton : public ButtonItem
{
public:
    explicit PaletteMenuButton(int16_t kind);
    void Click(const EventRecord& event) override; // at the press

private:
    const int16_t kind;
};
