#pragma once

#include "tavolin/layers/wet/parted_work.h"

#include <array>
#include <cstdint>

class RowBlocks;
struct BrushVariant;
struct water_color_layer;

// How water dries on the paper and flows over it.
struct WaterFlow {
    explicit WaterFlow(const BrushVariant& brush);

    float pickup, dry_rate, evaporation_threshold, grain_soak_in;
    float diffusion_amount, capillary_factor;
    float wind_direction, wind_force; // radians
    bool accurate;                    // looks at the 8 pixels around, not at 16 farther ones
    bool stays;                       // on what an even wash has wet, where neither the paper nor the wind draws it

    friend bool operator==(const WaterFlow&, const WaterFlow&) = default;
};

// Every wet pixel sends water, with the pigment in it, to the neighbour that draws it most: a drier one, one lower in
// the paper's grain, one before the wind, or any, by chance. `wet` marks all water of the layer; `changed` gets all
// that may have changed. A part of the work takes about so many pixels.
PartedWork flow_over_paper(water_color_layer& layer, const RowBlocks& wet, int64_t pixels_at_once, RowBlocks& changed);

// How far a step carries water, in pixels at most.
constexpr int farthest_flow = 2;

// How much the wind blows towards each of 16 directions, which go round against the clock from the right.
// Two neighbours share it. Paint that looks at 8 pixels only uses every second one.
using WindWeights = std::array<float, 16>;
WindWeights wind_weights(const WaterFlow& way);
