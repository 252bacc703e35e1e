#pragma once

#include "tavolin/interface/palette_window.h"

// The cloth that fills and brushes take: one list to choose from.
class WeavesPalette : public PaletteWindow
{
public:
    WeavesPalette();

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* m_selector;
};
