#pragma once

#include <cstdint>

struct canvas;

// A soft shadow of the current layer, as a new layer right below it.

struct DropShadow {
    int16_t across = 12, down = 12; // pixels to the right and down
    int16_t softness = 8;           // how far its edges run
    int16_t opacity = 60;           // percent
    int16_t over_edges = 1;         // in a pattern it comes in on the other side; 0: it is cut off, as in older scripts
};
bool add_drop_shadow(canvas& document, const DropShadow& shadow); // false after a message

void drop_shadow_command(); // asks how it is to lie
