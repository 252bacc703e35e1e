#pragma once

namespace bristlon
{

// The strength of a deformable tip along its length: `along` runs from 0 to 1, `amount` tells how much the profile
// counts. Kinds are those of the dab profiles; flat ones give 1.
double profile_curve(unsigned kind, double amount, double along);

} // namespace bristlon
