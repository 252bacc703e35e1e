#pragma once

#include "bristlon/host/variant_enumerations.h"

namespace bristlon
{

// The strength of a spray between its rim (0) and its middle (1).
constexpr float profile_weight(DabProfile profile, float inward)
{
    const float outward = 1 - inward;
    switch (profile) {
    case DabProfile::Cusp:
        return inward * inward;
    case DabProfile::Cubic:
        return inward * inward * (3 - 2 * inward);
    case DabProfile::Linear:
        return inward;
    case DabProfile::Rounded:
        return 1 - outward * outward;
    case DabProfile::WaterColor:
        return outward * outward;
    default:
        return 1;
    }
}

} // namespace bristlon
