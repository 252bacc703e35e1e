#pragma once

#include "platform/toolbox/types.h"
#include "platform/windows/handles.h"

#include <cstdint>

// The palettes around the documents, by the numbers that stored arrangements know. Those that come from layouts or that
// the painter made have further ones (palettes/palette_table.h).
enum class PaletteId : int16_t {
    Toolbox,
    BrushSelector,
    Colors,
    Layers,
    Papers,
    Tracker,
    BrushControls,
    Info,
    Weaves,
    Text,
    Selections,
    Channels,
    Mixer,
    ColourSet,
    Gradients,
    Patterns,
    Scripts,
    Underpainting,
    AutoPainting,
    Images,
    Movie,
    PropertyBar,
    BrushSamples,
    SketchPad,
    DivineProportion,
    LayoutGrid,
    Restoration,
};
inline constexpr PaletteId no_palette{-1};

bool is_palette_shown(PaletteId palette); // also while only its title is
void show_palette(PaletteId palette, bool show);

// All at once; showing brings back those that were shown.
bool palettes_are_hidden();
void hide_palettes(bool hide);

// Places the palettes in the main window, and gives the documents what they leave free. For whoever changes the size
// that a palette asks for.
void arrange_palette_windows();

// A palette's window, or a round one, comes before all others, but not before dialogs.
void bring_forward_among_palettes(HWND window);

// A palette's window asks before it takes a press itself: at some of its edges the press changes the palette's size,
// and has done so until the release when the answer is true.
bool press_palette(HWND window, Point on_screen);
int16_t palette_border_cursor(HWND window, Point on_screen); // the arrow anywhere else
