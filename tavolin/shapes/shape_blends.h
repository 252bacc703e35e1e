#pragma once

#include <cstdint>

struct canvas;

// Steps between shapes: each selected shape, or group of them, turns into the next one.

enum class BlendRamp : int16_t { Linear = 1, SlowStart = 2, SlowEnd = 3, SlowBoth = 4 };
enum class BlendColours : int16_t { Rgb = 1, HueUpwards = 2, HueDownwards = 3 };

struct BlendSettings {
    float perspective = 1; // above 1, steps crowd towards the end
    int16_t count = 10;
    BlendRamp ramp = BlendRamp::Linear;
    BlendColours colours = BlendColours::Rgb;
    bool by_length = true;    // outlines are matched by their length, else point by point
    bool align_starts = true; // closed ones begin at their lowest point
};

// At least two layers of the same structure are selected.
bool can_blend_shapes(canvas& document);
void blend_selected(canvas& document, const BlendSettings& settings);
void blend_command(); // asks for the settings

uint32_t blend_color(uint32_t from, uint32_t to, double part, BlendColours colours);
