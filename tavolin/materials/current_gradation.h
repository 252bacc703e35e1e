#pragma once

#include "tavolin/materials/gradation.h"
#include "tavolin/materials/gradation_layout.h"

// The gradient that fills, effects and some brushes paint with. Until one is chosen it runs between the two current
// colours, and follows them.
const Gradation& current_gradation();
void set_current_gradation(const Gradation& gradation); // also where the interface shows it

// For the brush engine: its colours; null until they are built, which does nothing when they are up to date.
uint32_t*& gradation_ramp();
void build_gradation_ramp();

// The same for everybody else.
const GradationRamp& current_gradation_ramp();
