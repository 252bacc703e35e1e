#pragma once

#include "tavolin/interface/palette_window.h"

#include <vector>

// The open colour set: squares, or a list with names.
class ColourSetPalette : public PaletteWindow
{
public:
    ColourSetPalette();

    static int Height();
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::vector<PaletteItem*> buttons;
    PaletteItem* menu_button;
};
