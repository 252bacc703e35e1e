#include "bristlon/dabs/dab_transform.h"

#include "bristlon/shared/fixed_math.h"

#include <cmath>

namespace bristlon
{

DabMatrix dab_inverse_transform = {fixed_one, 0, 0, fixed_one};
DabMatrix dab_forward_transform = {fixed_one, 0, 0, fixed_one};

void set_dab_transforms(float angle, float thinness)
{
    constexpr double thinnest = 0.01;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const double thin = thinness == 0 ? thinnest : double(thinness);
    dab_inverse_transform = {to_fixed(cosine), to_fixed(-sine), to_fixed(sine / thin), to_fixed(cosine / thin)};
    dab_forward_transform = {to_fixed(cosine), to_fixed(thin * sine), to_fixed(-sine), to_fixed(thin * cosine)};
}

} // namespace bristlon
