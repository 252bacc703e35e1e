#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>

class MovieWindow;

// The palettes that stand around the documents.
enum class ClassicPalette : uint8_t {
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
};
std::span<const ClassicPalette> classic_palettes(); // all of them

// Start-up step: makes them and shows those that were shown last time.
bool load_classic_palettes();
void close_classic_palettes(); // at the end, while what they listen to is still there
void show_chosen_palettes();   // after the settings changed

bool is_palette_shown(ClassicPalette palette);
void show_palette(ClassicPalette palette, bool show);

// All at once; showing brings back those that were shown.
bool palettes_are_hidden();
void hide_palettes(bool hide);

// Places the palettes in the main window, and gives the documents what they leave free.
void arrange_palette_windows();

// The frames of the current movie; null before the palettes are made.
MovieWindow* movie_window();

// A key for what the mouse points at in a palette; false: it is for the documents.
bool palette_key_down(const EventRecord& event);

// What changes of documents left to a quiet moment: new pictures in the lists.
void refresh_palettes_when_idle();
