#pragma once

#include "tavolin/palettes/property_items.h"

// The planes, lines and colours of the perspective grid, and its settings under names of their own.
std::vector<PropertyItem> make_perspective_grid_items();
