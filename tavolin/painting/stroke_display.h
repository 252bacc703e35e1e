#pragma once

#include "platform/toolbox/types.h"

// How a stroke reaches the screen while it is painted.

// Before the first dab of a stroke, or of painting without one.
void begin_stroke_display();

// The engine reports every dab, which is shown at most thirty times a second unless `force` is set.
void stroke_dab_painted(const Rect* rect, bool painted, bool force);
// One step of the flow of a watercolour layer when it is time, unless the water waits for the end of the stroke. Only
// between two points that are recorded: recordings tell of each step, and bring their own.
void stroke_flow_between_points();

void stroke_show_painted();  // what has waited for its turn
void stroke_flush_display(); // the same, and what the end of a stroke adds
