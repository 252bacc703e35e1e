#pragma once

#include "tavolin/effects/tonal/tone_tables.h"

#include <optional>

// The dialog of Correct Colors: four curves in a graph, bent in four ways, while the document shows the result.
// Nothing: cancelled, or there is nothing to correct.
std::optional<ToneTables> ask_for_correction();
