#pragma once

#include "nxcore/geometry/plane_point.h"

#include <cmath>

// Turns points about a centre, counter-clockwise on the screen. It begins at 0, 0 with no turn.
class CenteredRotation
{
public:
    void SetAngle(double radians)
    {
        m_cosine = std::cos(radians);
        m_sine = std::sin(radians);
    }
    void SetCenter(double x, double y) { m_center = {x, y}; }

    PlanePoint Rotated(PlanePoint point) const
    {
        const double dx = point.x - m_center.x, dy = point.y - m_center.y;
        return {m_center.x + dx * m_cosine + dy * m_sine, m_center.y + dy * m_cosine - dx * m_sine};
    }

private:
    double m_cosine = 1;
    double m_sine = 0;
    PlanePoint m_center;
};
