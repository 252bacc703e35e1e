#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <vector>

struct canvas;

// Seamless patterns of random waves: mountains, clouds, rough papers.

enum class FractalColours : int16_t {
    Heights = 1,
    HeightsAndDirection = 2, // of their slope, in red
    Slopes = 3,              // across in green, down in blue, their direction in red
};

struct FractalSettings {
    int16_t edge = 512;      // pixels; a power of two
    double power = -1.5;     // how quickly short waves become flat
    double feature_size = 1; // of the longest waves, as a part of the edge
    double softness = 0;     // 1: only waves near those
    Fixed angle = 0;         // 16.16 radians: of the direction in which a thinness below 1 stretches
    double thinness = 1;
    FractalColours colours = FractalColours::Heights;
};

// Its colours, row by row; empty when it was stopped. `progress` goes from 0 to 1 and answers false to stop.
std::vector<uint32_t> make_fractal(const FractalSettings& settings, const std::function<bool(float done)>& progress);

// A new document with the pattern, after a dialog.
void make_fractal_pattern_command();
