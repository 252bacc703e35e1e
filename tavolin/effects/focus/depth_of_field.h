#pragma once

#include "tavolin/effects/effect_surface.h"
#include "tavolin/effects/strength_map.h"

// Blurs every pixel as far as it lies from the focus: what is light there is near, and blurs by the minimum radius.
struct DepthOfField {
    Fixed maximum = 20 * 0x10000, minimum = 0x10000; // radii in pixels, 16.16, up to 100
    int16_t source = int16_t(StrengthSource::Luminance);
};
EffectWork blur_by_depth(const DepthOfField& depth); // a source that has gone stops it

void depth_of_field_command(); // asks for the settings
