#pragma once

#include "tavolin/interface/palette_window.h"

// The tools that there are. Those that belong together share a button.
class ToolboxPalette : public PaletteWindow
{
public:
    ToolboxPalette();
    ~ToolboxPalette() override;

    // In as many columns as the height asks for, and as few rows as the width allows.
    int WidthFor(int height) const override;
    int HeightFor(int width) const override;

protected:
    void Layout(int width, int height) override;

private:
    int HeightIn(int columns) const;

    struct Entry {
        PaletteItem* button;
        bool starts_section;
    };
    std::vector<Entry> m_entries;
};

// Greys the tools that make no sense where the painter works now (see is_allowed_tool).
void follow_allowed_tools();
