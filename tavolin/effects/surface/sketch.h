#pragma once

#include "tavolin/effects/effect_surface.h"

// Turns the picture into a pencil drawing.

struct Sketch {
    float sensitivity = 1;
    float smoothing = 1.2f;
    float grain = 0;
    float high_threshold = 0.4f, low_threshold = 0.1f; // of faint marks that go
};

EffectWork draw_sketch(const Sketch& sketch);

// Asks for the settings.
void sketch_command();
