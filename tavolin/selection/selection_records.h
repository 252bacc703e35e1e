#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/selection/selection_mode.h"

// How scripts keep selected rectangles; path_records.h has the others.
void record_rectangle_selection(const Rect& area, SelectionMode mode);
