#pragma once

#include "nxcore/geometry/rect.h"

#include <optional>
#include <vector>

// A closed polygon whose sides all move outwards by so many pixels, or inwards when it is below 0. Corners stay sharp
// down to right angles. Nothing: sides or corners would come in each other's way, or a small step would grow into a
// notch, so that this is not what lies so far from the polygon. The last point repeats the first.
std::optional<std::vector<TNxPoint>> polygon_with_moved_sides(const std::vector<TNxPoint>& polygon, double distance);
