#pragma once

#include "tavolin/interface/palette_window.h"

// The gradient in use, and how it lies: turned by the ring, in one of four ways, in one of six orders.
class GradientsPalette : public PaletteWindow
{
public:
    GradientsPalette();

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* m_selector;
    PaletteItem* m_ring;
    PaletteItem* m_types;
    PaletteItem* m_orders;
};
