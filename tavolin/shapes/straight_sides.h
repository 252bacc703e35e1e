#pragma once

#include "nxcore/geometry/rect.h"

#include <vector>

// Turns an outline that was traced through pixels, point by point, into few straight sides that keep within 1/16 pixel
// of it. Corners between long sides, which tracing cuts, are sharp again. The last point repeats the first.
void draw_straight_sides(std::vector<TNxPoint>& outline);
