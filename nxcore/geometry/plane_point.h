#pragma once

#include "nxcore/geometry/rect.h"

#include <algorithm>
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
    Number QuickLength() const { return std::sqrt(dot(*this, *this)); } // does not mind lengths that no picture has

    // By `angle` radians, against the clock where y grows downwards.
    BasicPlanePoint Turned(Number angle) const
    {
        const Number c = std::cos(angle), s = std::sin(angle);
        return {c * x + s * y, c * y - s * x};
    }

    // Of length 1; (0, 0) stays.
    BasicPlanePoint Unit() const
    {
        const Number length = Length();
        return length > 0 ? *this * (1 / length) : *this;
    }
};

using PlanePoint = BasicPlanePoint<double>;
using FloatPoint = BasicPlanePoint<float>; // where single precision is enough

// In the units of the point, which are 1/65536 of a pixel as a rule.
constexpr PlanePoint plane_point(TNxPoint point)
{
    return {double(point.x), double(point.y)};
}

constexpr PlanePoint in_pixels(TNxPoint fixed)
{
    return {fixed.x / 65536.0, fixed.y / 65536.0};
}

// From pixels, as far as documents reach.
inline TNxPoint fixed_point(PlanePoint place)
{
    const auto fixed = [](double value) { return int32_t(std::lround(std::clamp(value, -32767.0, 32767.0) * 65536)); };
    return {fixed(place.x), fixed(place.y)};
}
