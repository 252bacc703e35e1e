#pragma once

#include "tavolin/interface/palette_window.h"

// The pattern in use, and how its tiles lie.
class PatternsPalette : public PaletteWindow
{
public:
    PatternsPalette();

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* selector;
    PaletteItem* preview;
    PaletteItem* pattern_width;
    PaletteItem* pattern_height;
    PaletteItem* type;
    PaletteItem* scale;
    PaletteItem* offset;
};
