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
    PaletteItem* selector;
    std::vector<PaletteItem*> buttons;
    PaletteItem* list;
    PaletteItem* scroll_bar;
    PaletteItem* look_selector;
    PaletteItem* save_look_button;
};
