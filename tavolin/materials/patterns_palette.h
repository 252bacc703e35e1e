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
    PaletteItem* m_selector;
    PaletteItem* m_preview;
    PaletteItem* m_pattern_width;
    PaletteItem* m_pattern_height;
    PaletteItem* m_type;
    PaletteItem* m_scale;
    PaletteItem* m_offset;
};
