#pragma once

#include "tavolin/interface/palette_window.h"

// The brush in use, its category and variant, and the paper below it.
class BrushSelectorBar : public PaletteWindow
{
public:
    BrushSelectorBar();
    ~BrushSelectorBar() override;

    int HeightFor(int width) const override;
    int WidthFor(int height) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* const category;
    PaletteItem* const variant;
    PaletteItem* const menu;
    PaletteItem* const paper;
    const int listener;
};
