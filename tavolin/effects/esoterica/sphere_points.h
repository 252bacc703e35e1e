#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <functional>
#include <vector>

// Points on spheres that stand on the points of larger ones, and how they look from a little above.

struct SpacePoint {
    float x = 0, y = 0, z = 0;

    friend SpacePoint operator+(SpacePoint a, SpacePoint b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend SpacePoint operator-(SpacePoint a, SpacePoint b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend SpacePoint operator*(float factor, SpacePoint p) { return {factor * p.x, factor * p.y, factor * p.z}; }
    friend float dot(SpacePoint a, SpacePoint b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
};
SpacePoint with_length_1(SpacePoint direction);

std::vector<SpacePoint> random_directions(int count);

// One step apart from each other. The higher the power, the less do distant points matter.
void push_apart(std::vector<SpacePoint>& points, int power);

struct SphereSettings {
    int levels = 2;      // of spheres, 1 to 3
    float size = 1;      // of smaller spheres, by how close the points stand
    bool outside = true; // leaves out what lies inside of the sphere that holds it
};

// Gives each point and its direction from the middle of its own sphere; the largest one has radius 1. False from it
// ends the walk.
using SpherePointVisitor = std::function<bool(SpacePoint place, SpacePoint direction)>;
bool for_each_sphere_point(const std::vector<SpacePoint>& points, const SphereSettings& settings,
                           const SpherePointVisitor& visit);

class SphereView
{
public:
    SphereView(const Rect& area, float lengths_across); // so many radii fit in

    Point PlaceOf(SpacePoint point) const;
    float DepthOf(SpacePoint point) const; // larger ones lie farther away

private:
    float m_scale_h, m_scale_v, m_centre_h, m_centre_v;
};
