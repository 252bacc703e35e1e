#pragma once

#include "bristlon/dynamic/brush.h"

namespace bristlon
{

// A spray can over the paper: the nozzle follows the pen's tilt and bearing, and what it throws lands where the rays
// of its cone meet the paper.
class SprayCone
{
public:
    struct Vector {
        float x = 0, y = 0, z = 0;
    };

    // `turned` mirrors the way it leans.
    SprayCone(float tilt, float bearing, float spread, bool turned);

    // Towards a place in the unit disc.
    Vector Ray(float u, float v) const
    {
        return {axis_.x + u * right_.x + v * down_.x, axis_.y + u * right_.y + v * down_.y,
                axis_.z + u * right_.z + v * down_.z};
    }

    // The height from which the cone covers a disc of this radius when it points straight down.
    float HeightFor(float radius) const { return radius / widening_; }

    const Vector& axis() const { return axis_; }

private:
    Vector axis_, right_, down_; // the two across the axis are as long as the cone gets wide for each step down
    float widening_;
};

// The nozzle's axis, a unit vector that points at the paper.
SprayCone::Vector spray_axis(float tilt, float bearing, bool turned);

} // namespace bristlon
