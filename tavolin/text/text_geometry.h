#pragma once

#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"
#include "tavolin/shapes/shape_drawing.h"

#include <algorithm>
#include <array>
#include <cmath>

// Places of letters. x grows to the right and y downwards, in pixels of the document unless something else is said.

struct text_point {
    double x = 0, y = 0;

    friend bool operator==(text_point, text_point) = default;
    text_point operator+(text_point other) const { return {x + other.x, y + other.y}; }
    text_point operator-(text_point other) const { return {x - other.x, y - other.y}; }
    text_point operator*(double by) const { return {x * by, y * by}; }

    double Length() const { return std::hypot(x, y); }
    double Dot(text_point other) const { return x * other.x + y * other.y; }
    double Cross(text_point other) const { return x * other.y - y * other.x; }

    // By `angle` radians, against the clock on the screen.
    text_point Turned(double angle) const
    {
        const double c = std::cos(angle), s = std::sin(angle);
        return {c * x + s * y, c * y - s * x};
    }
};

inline text_point as_text_point(TNxPoint fixed)
{
    return {fixed.x / 65536.0, fixed.y / 65536.0};
}

// As far as documents reach.
inline TNxPoint fixed_point(text_point point)
{
    const auto fixed = [](double value) { return nearest_fixed(std::clamp(value, -32767.0, 32767.0)); };
    return {fixed(point.x), fixed(point.y)};
}

inline text_point middle_of(text_point a, text_point b)
{
    return (a + b) * 0.5;
}

// Empty until something is added.
struct text_rect {
    double left = 1e38, top = 1e38, right = -1e38, bottom = -1e38;

    friend bool operator==(const text_rect&, const text_rect&) = default;
    bool IsEmpty() const { return right < left || bottom < top; }
    text_point Middle() const { return {(left + right) / 2, (top + bottom) / 2}; }
    std::array<text_point, 4> Corners() const // around it
    {
        return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    }

    void Add(text_point point)
    {
        left = std::min(left, point.x);
        top = std::min(top, point.y);
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    void Add(const text_rect& other)
    {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }

    text_rect Grown(double by_x, double by_y) const
    {
        return IsEmpty() ? *this : text_rect{left - by_x, top - by_y, right + by_x, bottom + by_y};
    }
    text_rect Moved(text_point by) const
    {
        return IsEmpty() ? *this : text_rect{left + by.x, top + by.y, right + by.x, bottom + by.y};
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

inline text_point transformed(const drawing_transform& by, text_point point)
{
    return {by.a * point.x + by.c * point.y + by.tx, by.b * point.x + by.d * point.y + by.ty};
}

inline text_rect transformed(const drawing_transform& by, const text_rect& area)
{
    text_rect bounds;
    if (!area.IsEmpty())
        for (const text_point corner : area.Corners())
            bounds.Add(transformed(by, corner));
    return bounds;
}

inline double scale_of(const drawing_transform& transform)
{
    return std::sqrt(std::abs(transform.a * transform.d - transform.b * transform.c));
}
