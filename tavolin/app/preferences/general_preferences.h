#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <string>

// What painters set once for the whole program.

enum class BrushCursorChoice : int16_t { Outline = 0, Crosshair = 1, Point = 2 };

struct GeneralPreferences {
    BrushCursorChoice cursor = BrushCursorChoice::Outline;
    bool scroll_bars = true;  // beside pictures
    bool close_popups = true; // when the pointer leaves them
    bool keep_backup = false; // of the file that is saved over
    int16_t undo_steps = 0;
    int16_t memory_percent = 0; // that pictures may take
    uint8_t quick_clone = 0;    // bits: clears the picture, tracing paper, cloner, clone colour
    int16_t size_increment = 5; // of the brush at each press of its size keys, in pixels
    std::wstring paging_folder; // for what memory does not hold; empty: the system's
    bool messages = false;      // news and updates, where there is a server for them

    bool operator==(const GeneralPreferences&) const = default;
};
GeneralPreferences general_preferences();
void apply_general_preferences(const GeneralPreferences& preferences); // at once, and for the next start

int16_t general_preferences_page(GeneralPreferences& preferences); // the next page; see preference_page.h

// Start-up step: from now on the brush's cursor is what the painter prefers.
void follow_cursor_preference();
