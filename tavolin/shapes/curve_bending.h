#pragma once

#include "tavolin/document/curve_flattening.h"

#include <optional>

// The same curve with other control points, whose point at `t` (0 < t < 1) has moved by `delta`. Both ends keep their
// directions. Nothing when no such curve exists.
std::optional<CurveSegment> bend_segment(const CurveSegment& curve, double t, TNxPoint delta);
