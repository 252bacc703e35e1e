#pragma once

#include "tavolin/effects/effect_surface.h"
#include "tavolin/effects/relief_heights.h"

#include <cstdint>

class CEmap;

// Gives a picture the look of a surface with relief: heights come from its paper, its own brightness or another
// source, and lights fall on their slopes.

struct SurfaceTexture {
    int16_t source = int16_t(HeightSource::Paper);
    int16_t inverted = 0;
    int16_t amount = 70;                                 // of relief, 0 to 200 percent
    int16_t picture = 4096, shine = 820, reflection = 0; // how the surface takes the light, 0 to 4096
    Fixed soften = 0;                                    // radius in pixels
    float slope = 0;                                     // as it counts as the usual one; 0: that of the heights
};

// Whether the heights differ: their slope is another one, too.
bool have_other_heights(const SurfaceTexture& a, const SurfaceTexture& b);

// How steep the heights of an area are in the mean, as far as it lies within the picture.
float mean_slope(EffectSurface& surface, const SurfaceTexture& texture);

EffectWork shade_with(const SurfaceTexture& texture, CEmap& lights);
