#pragma once

#include "tavolin/shapes/shape_preferences.h"

#include <cstdint>

// The page of the preferences for the pens and for what they draw.
int16_t shape_preferences_page(ShapePreferences& preferences); // the next page; see preference_page.h
