#pragma once

#include "tavolin/interface/palette_rows.h"
#include "tavolin/interface/palette_window.h"

// How the program paints by itself, and the buttons that let it begin, pause and stop.
class AutoPaintingPalette : public PaletteWindow
{
public:
    AutoPaintingPalette();

    int HeightFor(int width) const override;

protected:
    void Layout(int width, int height) override;

private:
    std::vector<PaletteRow> m_rows;
};

void refresh_auto_painting_controls(); // after another document became current, or its settings changed
