#include "bristlon/deform/frame.h"

#include <numbers>

namespace bristlon
{

namespace
{

using std::numbers::pi;

Frame turned_x(double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    return {{1, 0, 0}, {0, c, s}, {0, -s, c}, {}};
}

Frame turned_y(double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    return {{c, 0, -s}, {0, 1, 0}, {s, 0, c}, {}};
}

Frame turned_z(double angle)
{
    const double c = std::cos(angle), s = std::sin(angle);
    return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}};
}

} // namespace

Frame joint_frame(double length, double a, double b, double c)
{
    Frame segment;
    segment.origin = {0, 0, length};
    return segment.In(turned_x(a)).In(turned_y(b)).In(turned_z(c));
}

Frame pen_frame(double bearing, double tilt, double rotation)
{
    const double toward = 2 * pi * bearing + pi / 2, lean = pi / 2 * tilt;
    return turned_z(2 * pi * rotation).In(turned_x(lean * std::cos(toward))).In(turned_y(lean * std::sin(toward)));
}

} // namespace bristlon
