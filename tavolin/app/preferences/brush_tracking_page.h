#pragma once

#include "tavolin/brushes/brush_tracking.h"

#include <cstdint>

// The page of the preferences on which the painter scribbles, so that the brushes learn their hand.
int16_t brush_tracking_page(BrushTrackingSettings& settings); // the next page; see preference_page.h
