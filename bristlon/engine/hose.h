#pragma once

#include "bristlon/host/stroke.h"

namespace bristlon
{

// Lays one picture of the image hose, chosen, turned and scaled as the variant's expressions say.
void lay_hose_dab(const BrushTrackingState& state, const Fixed* position, const StructuredCloneParams& hose);

} // namespace bristlon
