#pragma once

#include "tavolin/interface/palette_window.h"

#include <vector>

// What texts can have beside font, size and colour.
class TextPalette : public PaletteWindow
{
public:
    TextPalette();

    int HeightFor(int width) const override;

protected:
    void Layout(int width, int height) override;

private:
    struct Row {
        std::vector<PaletteItem*> items;
        int height;
    };
    std::vector<Row> m_rows;
};
