#pragma once

#include "tavolin/interface/palette_window.h"

// A button for every tool that there is.
class ToolboxPalette : public PaletteWindow
{
public:
    ToolboxPalette();

    int WidthFor(int height) const; // in as many columns as the height asks for

protected:
    void Layout(int width, int height) override;

private:
    struct Entry {
        PaletteItem* button;
        bool starts_group;
    };
    std::vector<Entry> entries;
};
