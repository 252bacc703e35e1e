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
    PaletteItem* m_method;
    PaletteItem* m_warning;
    PaletteItem* m_opacity;
    PaletteItem* m_list;
    PaletteItem* m_scroll_bar;
    std::vector<PaletteItem*> m_buttons; // at the left
    std::vector<PaletteItem*> m_toggles; // at the right
};
