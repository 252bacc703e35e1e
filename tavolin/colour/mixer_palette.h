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
    PaletteItem* m_colours;
    PaletteItem* m_pad;
    std::vector<PaletteItem*> m_tools;
    PaletteItem* m_dirty_brush;
    PaletteItem* m_clear;
    PaletteItem* m_brush_size;
};
