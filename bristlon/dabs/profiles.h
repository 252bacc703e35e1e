#pragma once

#include "bristlon/host/variant_enumerations.h"
#include "platform/toolbox/types.h"

#include <array>

// How the coverage of a round dab falls off from its centre. Points are those of the unit dab.

namespace bristlon
{

// Coverage by the distance from the edge in sixteenths of a pixel. An even value marks the soft rim of 1.3 pixels,
// an odd one the inside.
using WaterColorEdge = std::array<uint8_t, 512>;
uint8_t watercolor_edge_value(double inward, double radius);
WaterColorEdge watercolor_edge(double radius);
constexpr double usual_edge_radius = 6;

constexpr int dab_edge = 0x4000;
int centre_distance(Fixed x, Fixed y); // from 0 to dab_edge

uint8_t profile_value(DabProfile profile, int distance, Fixed radius, const WaterColorEdge& edge);

// The tip of a pencil that lies along x: full at `peak`, falling off differently to both sides.
struct PencilTip {
    double peak = -0.8;
    double ahead = 0.555556; // 1 / (1 - peak)
    double behind = -5;      // 1 / (-1 - peak)

    static PencilTip WithPeak(double peak) { return {peak, 1 / (1 - peak), 1 / (-1 - peak)}; }
};
uint8_t pencil_value(Fixed x, Fixed y, const PencilTip& tip);

} // namespace bristlon
