#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/palettes.h"

// What the mouse does to palettes, from a press to the release. Escape leaves them as they were.

// By the title; a floating stack moves as one when its first title is held.
void drag_palette(PaletteId palette, Point press_on_screen);

// By an edge of its content: heights of lists, widths of columns.
enum class PaletteBorder : uint8_t { None, Bottom, Left, Right };
PaletteBorder palette_border_at(PaletteId palette, Point on_screen);
void drag_palette_border(PaletteId palette, PaletteBorder border, Point press_on_screen);
