#pragma once

#include "bristlon/store/clone_map.h"

namespace bristlon
{

// The mapping in force, for those who resample the clone source.
struct CloneMapping {
    AffineMap affine;
    BilinearPatch destination_patch, source_patch;
    ProjectiveMap from_destination, to_source;

    // Through the four-point mapping that the variant's clone type asks for; may repeat outside its quadrilateral.
    PlanePoint ThroughQuads(PlanePoint point) const;
};
extern CloneMapping clone_mapping;

} // namespace bristlon
