#pragma once

#include "tavolin/interface/palette_rows.h"
#include "tavolin/interface/palette_window.h"

#include <string>

// Prepares a picture to be painted over: presets, colours, details and edges, and the copy to paint on.
class UnderpaintingPalette : public PaletteWindow
{
public:
    UnderpaintingPalette();

    int HeightFor(int width) const override;

protected:
    void Layout(int width, int height) override;

private:
    std::vector<PaletteRow> m_rows;
};

// After other documents, layers, tools or steps of Undo, and after the values changed.
void refresh_underpainting_controls();

std::wstring colour_scheme_name(int scheme); // 0: none; see colour_schemes.h
