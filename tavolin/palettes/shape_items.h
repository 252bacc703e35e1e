#pragma once

#include "tavolin/palettes/property_items.h"

// Fill and stroke: of shapes that will be drawn, or of the selected ones.
std::vector<PropertyItem> make_shape_items();
