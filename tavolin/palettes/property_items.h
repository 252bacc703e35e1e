#pragma once

#include "tavolin/interface/property_item.h"

std::vector<PropertyItem> make_property_items();

// The tools that paint with a brush show its most important controls, too.
bool shows_brush_controls(int16_t section);
