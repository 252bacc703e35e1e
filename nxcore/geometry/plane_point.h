#pragma once

#include "nxcore/geometry/rect.h"

#include <cmath>

// A place in the plane, or the way from one place to another.
template <class Number>
struct BasicPlanePoint {
    Number x = 0, y = 0;

    friend constexpr bool operator==(BasicPlanePoint, BasicPlanePoint) = default;
    friend constexpr BasicPlanePoint operator+(BasicPlanePoint a, BasicPlanePoint b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr BasicPlanePoint operator-(BasicPlanePoint a, BasicPlanePoint b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr BasicPlanePoint operator*(BasicPlanePoint a, Number factor)
    {
        return {a.x * factor, a.y * factor};
    }
    friend constexpr BasicPlanePoint operator*(Number factor, BasicPlanePoint a) { return a * factor; }

    friend constexpr Number dot(BasicPlanePoint a, BasicPlanePoint b) { return a.x * b.x + a.y * b.y; }
    friend constexpr Number cross(BasicPlanePoint a, BasicPlanePoint b) { return a.x * b.y - a.y * b.x; }
    friend constexpr BasicPlanePoint middle_of(BasicPlanePoint a, BasicPlanePoint b) { return (a + b) * Number(0.5); }

    Number Length() const { return std::hypot(x, y); }

    // Of length 1; (0, 0) stays.
    BasicPlanePoint Unit() const
    {
        const Number length = Length();
        return length > 0 ? *this * (1 / length) : *this;
    }
};

using PlanePoint = BasicPlanePoint<double>;

// In the units of the point, which are 1/65536 of a pixel as a rule.
constexpr PlanePoint plane_point(TNxPoint point)
{
    return {double(point.x), double(point.y)};
}

constexpr PlanePoint in_pixels(TNxPoint fixed)
{
    return {fixed.x / 65536.0, fixed.y / 65536.0};
}
