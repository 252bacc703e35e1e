#pragma once

#include "tavolin/effects/effect_surface.h"

// Smooths the brightness of a picture and keeps its edges sharp; the colours stay. Photographs that are painted over
// begin with it. An amount of 1 is strong.
EffectWork smart_blur(const float& amount);
