#pragma once

#include "tavolin/interface/palette_window.h"

#include <cstdint>

// Numbers of the current document: its size, the place and the colour under the pointer, and the corners that the
// current tool tells.
class InfoPalette : public PaletteWindow
{
public:
    InfoPalette();

    static int Height();
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* preview;
    PaletteItem* menu_button;
    PaletteItem* texts[5];
};

void refresh_info_palette(); // in quiet moments: the pointer may have moved

// How the palette tells colours.
enum class InfoRgbMode : int16_t { ActualValues = 0, Percentages = 1, Hexadecimal = 2 };
InfoRgbMode info_rgb_mode();
void set_info_rgb_mode(InfoRgbMode mode);
