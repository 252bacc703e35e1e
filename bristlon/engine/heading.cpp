#include "bristlon/engine/heading.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

StrokeHeading heading;

void StrokeHeading::Begin(const BrushSavePnt& start, float way)
{
    *this = {};
    way_ = way;
    places_.push_back({start.x / 65536.0, start.y / 65536.0});
}

// A stroke that turns back keeps nothing of the way before: between the two it would seem to go aside.
void StrokeHeading::LeaveCorner(const PlanePoint& to)
{
    constexpr double tremor = 1.25; // pixels
    const PlanePoint& last = places_.back();
    const double ahead = dot(to - last, heading_);
    if (back_ == 0)
        corner_ = last;
    back_ = std::max(back_ - ahead, 0.0);
    if (back_ <= tremor)
        return;
    places_.assign(1, corner_);
    back_ = 0;
}

PlanePoint StrokeHeading::BackOnWay()
{
    double left = way_;
    for (size_t i = places_.size() - 1; i > 0; --i) {
        const PlanePoint to = places_[i], from = places_[i - 1];
        const double length = (to - from).Length();
        if (length >= left) {
            places_.erase(places_.begin(), places_.begin() + ptrdiff_t(i - 1));
            return {std::lerp(to.x, from.x, left / length), std::lerp(to.y, from.y, left / length)};
        }
        left -= length;
    }
    return places_.front();
}

void StrokeHeading::Follow(const BrushSavePnt& point)
{
    const PlanePoint to = in_pixels({point.x, point.y});
    if (places_.empty() || to == places_.back())
        return;
    gone_ += (to - places_.back()).Length();
    LeaveCorner(to);
    places_.push_back(to);
    const PlanePoint way = to - BackOnWay();
    const double length = way.Length();
    if (length > 0)
        heading_ = {way.x / length, way.y / length};
}

Fixed StrokeHeading::x() const
{
    return to_fixed(heading_.x);
}

Fixed StrokeHeading::y() const
{
    return to_fixed(heading_.y);
}

} // namespace bristlon
