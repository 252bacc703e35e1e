#pragma once

#include "tavolin/interface/palette_window.h"

// The layers of the current document: how the current one is laid over the others, the list, and what can be done.
class LayersPalette : public PaletteWindow
{
public:
    LayersPalette();
    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* method;
    PaletteItem* warning;
    PaletteItem* opacity;
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::vector<PaletteItem*> buttons; // at the left
    std::vector<PaletteItem*> toggles; // at the right
};
