#pragma once

#include "tavolin/interface/palette_window.h"

#include <memory>

// A field with the current weave, and a list of all weaves to choose from.
std::unique_ptr<PaletteItem> make_weave_selector();

class WeavesPalette : public PaletteWindow
{
public:
    WeavesPalette();

    static int Height();
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* selector;
    PaletteItem* menu_button;
};
