#pragma once

#include "tavolin/interface/palette_window.h"

// The channels, and what can be done with them and the selection.
class ChannelsPalette : public PaletteWindow
{
public:
    ChannelsPalette();

    int HeightFor(int width) const override;
    int LeastHeight() const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* list;
    PaletteItem* scroll_bar;
    std::vector<PaletteItem*> buttons;
};
