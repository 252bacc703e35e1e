#pragma once

#include "tavolin/palettes/property_items.h"

// The controls of both composition guides.
std::vector<PropertyItem> make_composition_items();
