#include "bristlon/dynamic/spray_cone.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

SprayCone::Vector spray_axis(float tilt, float bearing, bool turned)
{
    const float aside = turned ? -std::sin(tilt) : std::sin(tilt);
    return {-std::cos(bearing) * aside, std::sin(bearing) * aside, -std::cos(tilt)};
}

SprayCone::SprayCone(float tilt, float bearing, float spread, bool turned) : axis_(spray_axis(tilt, bearing, turned))
{
    constexpr float narrowest = 0.001f, widest = 1.57f;
    widening_ = std::tan(spread > narrowest ? std::min(spread, widest) : narrowest);
    const float aside = std::hypot(axis_.x, axis_.y);
    if (aside == 0) {
        right_ = {widening_, 0, 0};
        down_ = {0, widening_, 0};
        return;
    }
    const float scale = widening_ / aside;
    right_ = {-axis_.y * scale, axis_.x * scale, 0};
    down_ = {-axis_.z * right_.y, axis_.z * right_.x, axis_.x * right_.y - axis_.y * right_.x};
}

} // namespace bristlon
