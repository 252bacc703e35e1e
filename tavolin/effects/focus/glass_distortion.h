#pragma once

#include "tavolin/effects/effect_surface.h"
#include "tavolin/effects/relief_heights.h"

#include "platform/toolbox/types.h"

#include <cstdint>

// Shows the picture as through an uneven glass.

struct Glass {
    enum Way : int16_t {   // stored numbers
        Refraction = 1,    // by the slope of the glass
        OneDirection = 2,  // as far as it is high
        AllDirections = 3, // which its height chooses
    };
    enum Quality : int16_t { Nearest = 1, Between = 2 };

    float scale = 1;
    int16_t source = int16_t(HeightSource::Paper);
    float mean = 0;      // by which slopes or heights are divided; 0: that of the picture, which is kept here
    int16_t samples = 1; // along the way of each pixel
    int16_t inverted = 0;
    Fixed direction = 0; // radians
    int16_t quality = Between;
    Fixed softness = 0x30000; // pixels
    int16_t way = Refraction;
    int16_t behind = 0; // a layer shows the canvas below it
};

EffectWork distort_with(Glass& glass);

// Asks for the settings.
void glass_distortion_command();
