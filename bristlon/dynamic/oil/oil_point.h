#pragma once

#include <cmath>

namespace bristlon
{

// A pen point of the oil brush, and any place or direction: there, only x and y count.
struct OilPoint {
    float x = 0, y = 0;
    float pressure = 0;
    float tilt = 0, bearing = 0; // radians

    friend OilPoint operator+(const OilPoint& a, const OilPoint& b)
    {
        return {a.x + b.x, a.y + b.y, a.pressure + b.pressure, a.tilt + b.tilt, a.bearing + b.bearing};
    }
    friend OilPoint operator-(const OilPoint& a, const OilPoint& b) { return a + -1.0f * b; }
    friend OilPoint operator*(float factor, const OilPoint& a)
    {
        return {factor * a.x, factor * a.y, factor * a.pressure, factor * a.tilt, factor * a.bearing};
    }
    friend bool operator==(const OilPoint&, const OilPoint&) = default;

    float Length() const { return std::sqrt(x * x + y * y); }
};

inline float distance(const OilPoint& a, const OilPoint& b)
{
    return (a - b).Length();
}

// The directions of two steps of a stroke that turns by more than a right angle.
inline bool turns_back(const OilPoint& before, const OilPoint& now)
{
    constexpr float right_angle = 1.42f; // the length of the sum of two unit directions
    return (before + now).Length() < right_angle;
}

// The brush from its first sample to its last, laid across the stroke.
struct OilRibLine {
    OilPoint left, right;

    float Length() const { return distance(left, right); }
    OilRibLine Moved(const OilPoint& by) const { return {left + by, right + by}; }
};

} // namespace bristlon
