#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/types.h"
#include "tavolin/shapes/shape_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>

// Places of letters. x grows to the right and y downwards, in pixels of the document unless something else is said.

// Empty until something is added.
struct TextRect {
    double left = 1e38, top = 1e38, right = -1e38, bottom = -1e38;

    friend bool operator==(const TextRect&, const TextRect&) = default;
    bool IsEmpty() const { return right < left || bottom < top; }
    PlanePoint Middle() const { return {(left + right) / 2, (top + bottom) / 2}; }
    std::array<PlanePoint, 4> Corners() const // around it
    {
        return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    }

    void Add(PlanePoint point)
    {
        left = std::min(left, point.x);
        top = std::min(top, point.y);
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    void Add(const TextRect& other)
    {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }

    TextRect Grown(double by_x, double by_y) const
    {
        return IsEmpty() ? *this : TextRect{left - by_x, top - by_y, right + by_x, bottom + by_y};
    }
    TextRect Moved(PlanePoint by) const
    {
        return IsEmpty() ? *this : TextRect{left + by.x, top + by.y, right + by.x, bottom + by.y};
    }

    // The whole pixels that it touches, as far as documents reach.
    Rect Pixels() const
    {
        if (IsEmpty())
            return {};
        const auto whole = [](double side) { return int16_t(std::clamp(side, -32768.0, 32767.0)); };
        return {whole(std::floor(top)), whole(std::floor(left)), whole(std::ceil(bottom)), whole(std::ceil(right))};
    }
};

inline PlanePoint transformed(const DrawingTransform& by, PlanePoint point)
{
    return {by.a * point.x + by.c * point.y + by.tx, by.b * point.x + by.d * point.y + by.ty};
}

inline TextRect transformed(const DrawingTransform& by, const TextRect& area)
{
    TextRect bounds;
    if (!area.IsEmpty())
        for (const PlanePoint corner : area.Corners())
            bounds.Add(transformed(by, corner));
    return bounds;
}

inline double scale_of(const DrawingTransform& transform)
{
    return std::sqrt(std::abs(transform.a * transform.d - transform.b * transform.c));
}
