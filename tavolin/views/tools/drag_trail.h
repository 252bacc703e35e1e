#pragma once

#include "bristlon/host/stroke.h"
#include "nxcore/geometry/rect.h"

#include <vector>

struct DocMouseEvent;

// The way of a freehand drag. While the program is busy several moves become one event, but the hand went through all
// their places.

namespace Tools
{

// A sample of the pen in the coordinates of the event's window.
BrushSavePnt in_window(const DocMouseEvent& event, BrushSavePnt sample);

void begin_trail(const DocMouseEvent& press);

// Where the pen or mouse was since the last call, in window coordinates, 16.16.
std::vector<TNxPoint> trail_until(const DocMouseEvent& move);

} // namespace Tools
