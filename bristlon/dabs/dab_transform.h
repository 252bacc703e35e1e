#pragma once

#include "platform/toolbox/types.h"

#include <array>

namespace bristlon
{

using DabMatrix = std::array<Fixed, 4>;

// From pixels around the dab's centre to the unit dab: (x, y) maps to (m[0] x + m[1] y, m[2] x + m[3] y).
extern DabMatrix dab_inverse_transform;

// How far the dab reaches in a direction, radius 1: the length of (m[0] x + m[2] y, m[1] x + m[3] y).
extern DabMatrix dab_forward_transform;

void set_dab_transforms(float angle, float thinness);

} // namespace bristlon
