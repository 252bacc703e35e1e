#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/effects/esoterica/tapered_stroke.h"

#include <vector>

// Figures that branch from a middle: trees, corals, veins. All settings are 16.16.
struct GrowthSettings {
    Fixed length_factor = 0xC000; // from one level to the next, as the next
    Fixed width_factor = 0xC000;
    Fixed jitter = 0x8000;      // how irregular the angles are
    Fixed first_width = 0x1000; // as a part of the figure's radius
    Fixed first_branches = 0x30000;
    Fixed levels = 0x80000;
    Fixed spread = 0x10000; // of two branches, in radians; of trees, as the next
    Fixed spread_factor = 0x10000;
    int16_t hard_edge = 1;
    int16_t is_tree = 1; // else all nodes of a level lie on a circle
};

struct Branch {
    PlanePoint from, to;
    double from_radius, to_radius;
};

// A new figure each time, after the program's random numbers.
std::vector<Branch> grow_branches(const GrowthSettings& settings, PlanePoint middle, double radius);

// The painter drags figures out in the document, in the main colour.
void growth_command();
