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
    PaletteItem* const m_category;
    PaletteItem* const m_variant;
    PaletteItem* const m_menu;
    PaletteItem* const m_paper;
    const int m_listener;
};
