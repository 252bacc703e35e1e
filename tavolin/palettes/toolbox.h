#pragma once

#include "tavolin/interface/palette_window.h"

// The tools that there are. Those that belong together share a button.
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
        bool starts_section;
    };
    std::vector<Entry> entries;
};
