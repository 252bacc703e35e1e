#pragma once

#include "tavolin/interface/palette_window.h"

// The painter's scripts: one to choose, buttons that play it and record new ones, and a list of what a script does.
// Below them stand the looks, which are scripts of a kind.
class ScriptsPalette : public PaletteWindow
{
public:
    ScriptsPalette();

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* m_selector;
    std::vector<PaletteItem*> m_buttons;
    PaletteItem* m_list;
    PaletteItem* m_scroll_bar;
    PaletteItem* m_look_selector;
    PaletteItem* m_save_look_button;
};
