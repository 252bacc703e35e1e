#include "tavolin/shapes/curve_bending.h"

#include "nxcore/geometry/plane_point.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

TNxPoint point_of(PlanePoint v)
{
    const auto fixed = [](double value) { return int32_t(std::clamp(std::round(value), -2147483647.0, 2147483647.0)); };
    return {fixed(v.x), fixed(v.y)};
}

// The parts of `sum` along a and b; nothing when these are parallel.
std::optional<std::pair<double, double>> parts_along(PlanePoint sum, PlanePoint a, PlanePoint b)
{
    const double area = cross(a, b);
    if (std::abs(area) < 1e-9 * a.Length() * b.Length() || area == 0)
        return {};
    return std::pair{cross(sum, b) / area, cross(a, sum) / area};
}

bool nearly_parallel(PlanePoint a, PlanePoint b)
{
    return std::abs(dot(a, b)) > 0.9 * a.Length() * b.Length();
}

// One end has its control point on the anchor; `control` is that of the other end.
std::optional<PlanePoint> bend_one_control(PlanePoint bare_end, PlanePoint control, PlanePoint end, double t,
                                           PlanePoint delta)
{
    const PlanePoint chord = end - bare_end, handle = end - control;
    const auto parts = parts_along(delta, chord, handle);
    if (!parts)
        return {};
    // Where along the chord the point is going to lie: 3 x^2 - 2 x^3 grows from 0 to 1.
    const double wanted = t * t * (3 - 2 * t) + parts->first;
    if (wanted <= 0 || wanted >= 1)
        return {};
    double low = 0, high = 1;
    for (int i = 0; i < 60; ++i) {
        const double middle = (low + high) / 2;
        (middle * middle * (3 - 2 * middle) < wanted ? low : high) = middle;
    }
    const double x = (low + high) / 2, divisor = 3 * x * x * (x - 1);
    if (divisor == 0)
        return {};
    return end - handle * ((parts->second + 3 * t * t * (t - 1)) / divisor);
}

} // namespace

std::optional<CurveSegment> bend_segment(const CurveSegment& curve, double t, TNxPoint moved)
{
    const PlanePoint start = plane_point(curve.start), c1 = plane_point(curve.c1), c2 = plane_point(curve.c2),
                     end = plane_point(curve.end), delta = plane_point(moved);
    CurveSegment bent = curve;
    if (curve.c1 == curve.start) {
        const std::optional<PlanePoint> control = bend_one_control(start, c2, end, t, delta);
        if (!control)
            return {};
        bent.c2 = point_of(*control);
        return bent;
    }
    if (curve.c2 == curve.end) {
        const std::optional<PlanePoint> control = bend_one_control(end, c1, start, 1 - t, delta);
        if (!control)
            return {};
        bent.c1 = point_of(*control);
        return bent;
    }
    const PlanePoint first = c1 - start, last = end - c2;
    if (nearly_parallel(first, last)) {
        const double length = delta.Length();
        const auto longer = [length](PlanePoint handle, bool grows) {
            return handle * (1 + (grows ? length : -length) / handle.Length());
        };
        bent.c1 = point_of(start + longer(first, dot(delta, first) > 0));
        bent.c2 = point_of(end - longer(last, dot(delta, last) <= 0));
        return bent;
    }
    const double weight1 = 3 * t * (1 - t) * (1 - t), weight2 = 3 * t * t * (1 - t);
    const auto lengths = parts_along(delta + first * weight1 - last * weight2, first * weight1, last * -weight2);
    if (!lengths)
        return {};
    bent.c1 = point_of(start + first * lengths->first);
    bent.c2 = point_of(end - last * lengths->second);
    return bent;
}
