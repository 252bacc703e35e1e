#pragma once

#include "bristlon/dynamic/brush.h"

namespace bristlon
{

struct SprayVector {
    float x = 0, y = 0, z = 0;
};

// The way a nozzle points, a unit vector toward the paper, and two directions across it of a chosen length.
struct SprayAxes {
    // `turned` mirrors the way it leans.
    SprayAxes(float tilt, float bearing, bool turned, float across);

    SprayVector axis, right, down;
};

// A spray can over the paper: the nozzle follows the pen's tilt and bearing, and what it throws lands where the rays
// of its cone meet the paper.
class SprayCone
{
public:
    SprayCone(float tilt, float bearing, float spread, bool turned);

    // Towards a place in the unit disc.
    SprayVector Ray(float u, float v) const
    {
        const auto& [axis, right, down] = m_axes;
        return {axis.x + u * right.x + v * down.x, axis.y + u * right.y + v * down.y,
                axis.z + u * right.z + v * down.z};
    }

    // The height from which the cone covers a disc of this radius when it points straight down.
    float HeightFor(float radius) const { return radius / m_widening; }

private:
    const float m_widening; // of the cone, for each pixel down
    const SprayAxes m_axes;
};

} // namespace bristlon
