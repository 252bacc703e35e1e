#pragma once

#include "nxcore/geometry/plane_point.h"

#include <array>

namespace bristlon
{

// The geometry of clone mappings. Corners of a quadrilateral stand for (0, 0), (1, 0), (1, 1) and (0, 1) of the unit
// square. All of it gives some point for any input: what has no solution maps to itself.

using Corners = std::array<PlanePoint, 4>;

// x' = x m[0] + y m[2] + m[4], y' = x m[1] + y m[3] + m[5]
struct AffineMap {
    std::array<double, 6> m = {1, 0, 0, 1, 0, 0};

    PlanePoint operator()(PlanePoint point) const;

    // From three points to three others; the identity when the first lie on one line.
    static AffineMap FromPoints(const std::array<PlanePoint, 3>& from, const std::array<PlanePoint, 3>& to);
};

// A patch that is straight along its sides.
class BilinearPatch
{
public:
    BilinearPatch() = default;
    explicit BilinearPatch(const Corners& corners);

    PlanePoint At(PlanePoint unit) const;
    PlanePoint Unit(PlanePoint point) const; // the inverse

private:
    std::array<double, 4> m_a{}, m_b{};
    bool m_clockwise = false;
};

// Row vectors times a 3 x 3 matrix.
struct ProjectiveMap {
    std::array<std::array<double, 3>, 3> m = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

    PlanePoint operator()(PlanePoint point) const;
    ProjectiveMap Inverse() const; // but for a factor, which changes nothing

    static ProjectiveMap SquareToQuad(const Corners& corners);
};

// The fractional parts.
PlanePoint wrap_unit(PlanePoint unit);

} // namespace bristlon
