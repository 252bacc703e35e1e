#pragma once

#include <cstdint>

enum class PreferencePageNumber : int16_t { General = 1, BrushTracking = 2, Keys = 3, Shapes = 4 };

// The Preferences commands: shows one page after the other, as the user goes to them. What they hold takes effect when
// the user accepts; keys are kept already when their page is left.
void run_preference_pages(PreferencePageNumber first);
