#include "bristlon/dynamic/spray_cone.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

SprayAxes::SprayAxes(float tilt, float bearing, bool turned, float across)
{
    const float aside = turned ? -std::sin(tilt) : std::sin(tilt);
    axis = {-std::cos(bearing) * aside, std::sin(bearing) * aside, -std::cos(tilt)};
    const float length = std::hypot(axis.x, axis.y);
    if (length == 0) {
        right = {across, 0, 0};
        down = {0, across, 0};
        return;
    }
    right = {-axis.y * across / length, axis.x * across / length, 0};
    down = {-axis.z * right.y, axis.z * right.x, axis.x * right.y - axis.y * right.x};
}

namespace
{

float widening_of(float spread)
{
    constexpr float narrowest = 0.001f, widest = 1.57f;
    return std::tan(spread > narrowest ? std::min(spread, widest) : narrowest);
}

} // namespace

SprayCone::SprayCone(float tilt, float bearing, float spread, bool turned)
    : m_widening(widening_of(spread)), m_axes(tilt, bearing, turned, m_widening)
{
}

} // namespace bristlon
