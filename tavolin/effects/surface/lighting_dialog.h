#pragma once

#include "tavolin/effects/surface/spot_lights.h"

#include <optional>

// Lets the painter place lights over a small copy of the picture, or take a lighting that was kept. Nothing: cancelled.
std::optional<Lighting> apply_lighting_dialog();
