#pragma once

#include "platform/toolbox/types.h"

// The open colour set, for brushes that vary their colour among its squares.
struct CurrentColourSet {
    Handle entries = nullptr; // of ColorSetEntry; null: none is open
    int16_t count = 0;
};
CurrentColourSet& current_colour_set();
