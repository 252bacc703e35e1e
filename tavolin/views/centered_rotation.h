#pragma once

#include <cmath>

// Turns points about a centre, counter-clockwise on the screen. It begins at 0, 0 with no turn.
class CenteredRotation
{
public:
    struct Point {
        double x = 0, y = 0;
    };

    void SetAngle(double radians)
    {
        cosine = std::cos(radians);
        sine = std::sin(radians);
    }
    void SetCenter(double x, double y) { center = {x, y}; }

    Point Rotated(Point point) const
    {
        const double dx = point.x - center.x, dy = point.y - center.y;
        return {center.x + dx * cosine + dy * sine, center.y + dy * cosine - dx * sine};
    }

private:
    double cosine = 1;
    double sine = 0;
    Point center;
};
