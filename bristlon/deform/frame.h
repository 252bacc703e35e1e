#pragma once

#include <algorithm>
#include <cmath>

namespace bristlon
{

// From 0 to the end; 0 also for what is no number.
inline double limited(double value, double end)
{
    return value > 0 ? std::min(value, end) : 0;
}

// Places in the space over the paper: x to the right, y away from the painter, z up; pixels.
struct SpacePoint {
    double x = 0, y = 0, z = 0;

    friend SpacePoint operator+(const SpacePoint& a, const SpacePoint& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend SpacePoint operator-(const SpacePoint& a, const SpacePoint& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend SpacePoint operator*(double factor, const SpacePoint& a)
    {
        return {factor * a.x, factor * a.y, factor * a.z};
    }
    friend double dot(const SpacePoint& a, const SpacePoint& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
    double Length() const { return std::sqrt(dot(*this, *this)); }
};

// A coordinate system inside another: its axes and its origin there.
struct Frame {
    SpacePoint x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};
    SpacePoint origin;

    SpacePoint Turned(const SpacePoint& direction) const { return direction.x * x + direction.y * y + direction.z * z; }

    // This frame, given in `parent`, as the world sees it.
    Frame In(const Frame& parent) const
    {
        return {parent.Turned(x), parent.Turned(y), parent.Turned(z), parent.Turned(origin) + parent.origin};
    }
};

// A segment of a chain, turned about the three axes one after the other; radians.
Frame joint_frame(double length, double a, double b, double c);

// The pen: bearing and rotation are turns, tilt runs from 0 to 1.
Frame pen_frame(double bearing, double tilt, double rotation);

} // namespace bristlon
