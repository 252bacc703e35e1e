#pragma once

#include "tavolin/interface/palette_window.h"

// The brush in use, its category and variant, size and opacity; the paper below it; beside them what the current tool
// needs.
class BrushSelectorBar : public PaletteWindow
{
public:
    BrushSelectorBar();
    ~BrushSelectorBar() override;

    static int Height();
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* category;
    PaletteItem* variant;
    PaletteItem* menu;
    PaletteItem* size;
    PaletteItem* opacity;
    PaletteItem* paper;
    PaletteItem* tolerance;
    int listener;
};
