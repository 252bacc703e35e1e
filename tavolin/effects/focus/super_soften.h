#pragma once

#include "tavolin/effects/effect_surface.h"

// Two sweeps of box means, whose cost does not depend on the radius. The transparency stays.
struct SuperSoftening {
    Fixed radius = 3 * 0x10000; // 16.16, in pixels; at most a third of either side
    int16_t wraps = 0;          // beyond an edge comes the opposite one, as for patterns; else the edge repeats
};
EffectWork super_soften_with(const SuperSoftening& softening);

void super_soften_command(); // asks for the settings
