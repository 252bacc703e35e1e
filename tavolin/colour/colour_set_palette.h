#pragma once

#include "tavolin/interface/palette_window.h"

#include <vector>

// The open colour set: squares, or a list with names.
class ColourSetPalette : public PaletteWindow
{
public:
    ColourSetPalette();

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::vector<PaletteItem*> buttons;
};
