#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <vector>

// Cubic curves as chains of straight lines. Coordinates are 16.16.

struct CurveSegment {
    TNxPoint start, c1, c2, end;

    bool IsStraight() const { return c1 == start && c2 == end; }
};

struct CurveVertex {
    TNxPoint point;
    Fixed t; // its place on the curve, 0 to 1.0
};

// From start to end, both included. The chain strays from the curve by less than `tolerance`, unless that would take
// more than 513 vertices.
std::vector<CurveVertex> flatten_segment(const CurveSegment& curve, Fixed tolerance);
