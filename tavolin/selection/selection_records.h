#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <span>

enum class SelectionMode : int16_t;

// How scripts keep what was selected.
void record_rectangle_selection(const Rect& area, SelectionMode mode);
void record_outline_selection(std::span<const TNxPoint> corners, SelectionMode mode);
