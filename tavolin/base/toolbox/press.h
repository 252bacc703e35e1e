#pragma once

#include "platform/toolbox/types.h"

// Where the pointer was pressed, and whether that still is a click. Who has gone farther drags from then on, also back
// to where it began.
struct Press {
    Point at = {}; // in pixels of a window
    bool is_drag = false;

    bool Moves(Point now); // to a place in the same window
};
