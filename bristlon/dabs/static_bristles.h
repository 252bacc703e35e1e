#pragma once

#include "bristlon/dabs/dab_table.h"
#include "nxcore/geometry/plane_point.h"

namespace bristlon
{

// Points spread evenly over the unit square, also across its edges: the bristles of the static bristle dabs and of
// the dynamic brushes.
struct BristlePoints {
    std::vector<PlanePoint> places;
    double count_root = 0;  // of their number
    double mean_weight = 0; // their mean distance
};

// From the program's resources; false when they are missing or damaged.
bool load_static_bristle_points();
const BristlePoints& bristle_points();

// What `use_feature_map` makes of the brush's size: a large brush has thicker hairs, farther apart.
float feature_size_by_radius(const BrushVariant& brush);

// A dab of many bristles, moved by `phase`, a part of a pixel. Where they don't grow with the brush, it moves only the
// pattern and not the disc around it.
DabMask render_static_bristle_mask(const BrushVariant& brush, Fixed radius, double phase_x, double phase_y);

} // namespace bristlon
