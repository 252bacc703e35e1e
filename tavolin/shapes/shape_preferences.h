#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct shape;

// How new shapes look, and how shapes are edited. Kept with the settings of the program.

struct ShapePreferences {
    // Of paths that the pens draw, while they are open and once they are closed.
    bool fill_open = false;
    bool stroke_open = true;
    bool fill_closed = false;
    bool stroke_closed = true;

    bool large_handles = false;
    uint32_t anchor_colour = 0x6060FF;
    uint32_t selected_anchor_colour = 0xFF0000;
    uint32_t handle_colour = 0x6060FF;

    Fixed pick_distance = 0x140000; // from an outline, in pixels of the screen
    bool pick_hidden = false;

    bool operator==(const ShapePreferences&) const = default;
};

const ShapePreferences& shape_preferences();
void set_shape_preferences(const ShapePreferences& preferences); // and stores them

// What new shapes are copied from. It belongs to no document.
shape& default_shape();
void store_default_shape(); // as it is now, for the next start

// Start-up step: reads the record, or makes a new one.
bool load_shape_preferences();

// What the preferences tell of paths that are drawn freely, with the default colours.
void take_path_attributes(shape& object);
