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
    bool IsCertain() const { return m_gone >= m_way / 2; }

    // Of length one, 16.16; 0, 0 before any movement.
    Fixed x() const;
    Fixed y() const;

private:
    void LeaveCorner(const PlanePoint& to);
    PlanePoint BackOnWay(); // forgets what lies farther back

    std::deque<PlanePoint> m_places;
    PlanePoint m_heading = {0, 0};
    PlanePoint m_corner = {0, 0}; // where the stroke may have turned back
    double m_back = 0;            // how far it has come from there
    double m_way = 0;
    double m_gone = 0; // since the start
};
extern StrokeHeading heading;

} // namespace bristlon
