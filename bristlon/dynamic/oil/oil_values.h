#pragma once

#include "bristlon/host/stroke.h"

#include <cstdint>

namespace bristlon
{

// What the variant and the pen say about oil paint. Amounts of paint run to about a million.
struct OilValues {
    void ReadVariant();                            // with every change of the variant
    void StartStroke();                            // the paper and the depth as they are now
    void FollowPen(const BrushTrackingState& pen); // with every point

    // The paint
    int32_t load = 35000;       // of a full sample; 0: the brush only smears
    int32_t wet_amount = 25000; // that a wet canvas gives
    float wetness = 0.25f;
    float viscosity = 200; // what a sample loses from rib to rib
    float blend = 2.5f;
    float trail_length = 10000; // below this amount the paint fades
    float bristling = 1;
    float clumpiness = 0.25f;

    // The pen
    float pressure = 1;
    float opacity = 0;
    float angle = 0; // of the rib, where the variant turns it; radians
    bool has_angle = false;
    float size = 1; // share of the diameter

    // The paper
    float grain_curve = 0, grain_inverse = 0, grain_factor = 0.5f;

    // Impasto
    float depth_factor = 1;
    float depth_scale = 0, depth_scale_inverse = 0;
};

} // namespace bristlon
