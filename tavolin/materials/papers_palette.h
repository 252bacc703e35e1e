#pragma once

#include "tavolin/interface/palette_window.h"

// The paper that is painted on, and how its grain is set.
class PapersPalette : public PaletteWindow
{
public:
    PapersPalette();

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* selector;
    PaletteItem* invert;
    PaletteItem* directional;
    PaletteItem* preview;
    PaletteItem* paper_width;
    PaletteItem* paper_height;
    PaletteItem* scale;
    PaletteItem* contrast;
    PaletteItem* brightness;
};
