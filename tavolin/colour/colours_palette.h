#pragma once

#include "tavolin/interface/palette_window.h"

// The colour wheel, and the painter's two colours below it. Its form is in colours_form.h.
class ColoursPalette : public PaletteWindow
{
public:
    ColoursPalette();
    ~ColoursPalette() override;

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    void LayoutCorners(const RECT& wheel_place); // beside the ring
    void LayoutRow(int top, int width);
    void LayoutSliders(int top, int width);

    PaletteItem* m_wheel;
    PaletteItem* m_main_swatch;
    PaletteItem* m_additional_swatch;
    PaletteItem* m_swap_button;
    PaletteItem* m_readout;
    PaletteItem* m_sliders[3];
    const int m_listener; // it is grey while the brush clones its colours
};
