#pragma once

#include "tavolin/interface/palette_window.h"

// The colour wheel, and the painter's two colours below it.
class ColoursPalette : public PaletteWindow
{
public:
    ColoursPalette();

    static int HeightFor(int width);

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* wheel;
    PaletteItem* main_swatch;
    PaletteItem* additional_swatch;
    PaletteItem* swap_button;
    PaletteItem* readout;
};
