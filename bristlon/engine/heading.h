#pragma once

#include "bristlon/host/stroke.h"
#include "nxcore/geometry/plane_point.h"

#include <deque>

namespace bristlon
{

// Where a stroke is heading. A mouse goes in whole pixels and a hand trembles, so the direction jumps from one sample
// to the next, and a wide brush that lies across it would tumble. It is therefore taken over a part of the way.
class StrokeHeading
{
public:
    // `way` pixels are looked back on.
    void Begin(const BrushSavePnt& start, float way);
    void Follow(const BrushSavePnt& point);

    // False while the first pixels could still mislead.
    bool IsCertain() const { return gone_ >= way_ / 2; }

    // Of length one, 16.16; 0, 0 before any movement.
    Fixed x() const;
    Fixed y() const;

private:
    void LeaveCorner(const PlanePoint& to);
    PlanePoint BackOnWay(); // forgets what lies farther back

    std::deque<PlanePoint> places_;
    PlanePoint heading_ = {0, 0};
    PlanePoint corner_ = {0, 0}; // where the stroke may have turned back
    double back_ = 0;            // how far it has come from there
    double way_ = 0;
    double gone_ = 0; // since the start
};
extern StrokeHeading heading;

} // namespace bristlon
