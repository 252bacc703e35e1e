#pragma once

#include "tavolin/palettes/property_items.h"

// How large and how turned the picture is shown, for the tools that change it.
std::vector<PropertyItem> make_view_items();
