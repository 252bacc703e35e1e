#include "bristlon/engine/gradient.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"

#include <algorithm>

namespace bristlon
{

uint32_t gradient_at(float position)
{
    host.build_gradation_ramp(); // does nothing when it is up to date
    const uint32_t* ramp = *context.gradation_ramp;
    return ramp ? ramp[std::clamp(to_fixed(position), 0, fixed_one) >> 4] : 0;
}

} // namespace bristlon
