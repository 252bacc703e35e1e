#pragma once

#include "tavolin/interface/palette_rows.h"
#include "tavolin/interface/palette_window.h"

#include <vector>

// For mending photographs: the tools that paint with other parts of the picture or change its light, and whether their
// brushes have a soft or a hard edge.
class RestorationPalette : public PaletteWindow
{
public:
    RestorationPalette();
    int HeightFor(int width) const override;

protected:
    void Layout(int width, int height) override;

private:
    std::vector<PaletteRow> m_rows;
};
