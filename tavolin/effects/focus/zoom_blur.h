#pragma once

#include "tavolin/effects/effect_surface.h"

#include <limits>

// The picture as if a camera had zoomed while the shutter was open: every pixel spreads along the line from a centre.
struct ZoomBlur {
    static constexpr Fixed not_set = std::numeric_limits<Fixed>::max(); // the middle of what is changed

    double amount = 0.1;                          // 0 to 1
    int16_t inwards = 0;                          // else outwards
    Fixed centre_h = not_set, centre_v = not_set; // in the document, 16.16
};
EffectWork blur_by_zoom(const ZoomBlur& zoom);

void zoom_blur_command(); // asks for the settings
