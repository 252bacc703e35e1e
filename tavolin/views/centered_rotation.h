#pragma once

#include "nxcore/geometry/plane_point.h"

#include <cmath>

// Turns points about a centre, counter-clockwise on the screen. It begins at 0, 0 with no turn.
class CenteredRotation
{
public:
    void SetAngle(double radians)
    {
        cosine = std::cos(radians);
        sine = std::sin(radians);
    }
    void SetCenter(double x, double y) { center = {x, y}; }

    PlanePoint Rotated(PlanePoint point) const
    {
        const double dx = point.x - center.x, dy = point.y - center.y;
        return {center.x + dx * cosine + dy * sine, center.y + dy * cosine - dx * sine};
    }

private:
    double cosine = 1;
    double sine = 0;
    PlanePoint center;
};
