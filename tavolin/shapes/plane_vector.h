#pragma once

#include "nxcore/geometry/rect.h"

#include <cmath>

// Places and directions in a plane, for the geometry of outlines.
struct plane_vector {
    double x = 0, y = 0;

    plane_vector operator+(plane_vector v) const { return {x + v.x, y + v.y}; }
    plane_vector operator-(plane_vector v) const { return {x - v.x, y - v.y}; }
    plane_vector operator*(double f) const { return {x * f, y * f}; }
    double Length() const { return std::hypot(x, y); }

    // Of length 1; (0, 0) stays.
    plane_vector Unit() const
    {
        const double length = Length();
        return length > 0 ? *this * (1 / length) : *this;
    }
};

inline double dot(plane_vector a, plane_vector b)
{
    return a.x * b.x + a.y * b.y;
}

inline double cross(plane_vector a, plane_vector b)
{
    return a.x * b.y - a.y * b.x;
}

// In the units of the point, which are 1/65536 of a pixel as a rule.
inline plane_vector vector_of(TNxPoint point)
{
    return {double(point.x), double(point.y)};
}
