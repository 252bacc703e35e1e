#pragma once

#include "tavolin/interface/palette_window.h"

#include <cstdint>

// Numbers of the current document: its size, the place and the colour under the pointer, and the corners that the
// current tool tells.
class InfoPalette : public PaletteWindow
{
public:
    InfoPalette();

    int HeightFor(int width) const override;
    MenuHandle Menu() const override;

protected:
    void Layout(int width, int height) override;

private:
    PaletteItem* m_preview;
    PaletteItem* m_texts[5];
};

void refresh_info_palette(); // in quiet moments: the pointer may have moved

// The small picture: the document alone, or on the page that it would be printed on.
enum class InfoPreview : int16_t { Canvas = 0, Page = 1 };
InfoPreview info_preview_mode();
void set_info_preview_mode(InfoPreview mode);

// How the palette tells colours.
enum class InfoRgbMode : int16_t { ActualValues = 0, Percentages = 1, Hexadecimal = 2 };
InfoRgbMode info_rgb_mode();
void set_info_rgb_mode(InfoRgbMode mode);
