#pragma once

#include "tavolin/interface/palette_window.h"

#include <vector>

// The pad for mixing colours, a row of ready colours above it, and its tools below.
class MixerPalette : public PaletteWindow
{
public:
    MixerPalette();

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* colours;
    PaletteItem* pad;
    std::vector<PaletteItem*> tools;
    PaletteItem* dirty_brush;
    PaletteItem* clear;
    PaletteItem* brush_size;
};
