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
    PaletteItem* m_selector;
    PaletteItem* m_invert;
    PaletteItem* m_directional;
    PaletteItem* m_preview;
    PaletteItem* m_paper_width;
    PaletteItem* m_paper_height;
    PaletteItem* m_scale;
    PaletteItem* m_contrast;
    PaletteItem* m_brightness;
};
