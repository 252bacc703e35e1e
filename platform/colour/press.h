#pragma once

#include <array>
#include <cstddef>

// The press that the program knows: four inks on coated paper.

// The colour of solid inks upon each other, in Lab and relative to the paper. `inks` has a bit for each: cyan 1,
// magenta 2, yellow 4, black 8.
std::array<double, 3> press_overprint(size_t inks);

// Of paper with so much of cyan, magenta, yellow and black on it, 0 to 1 each; bare paper has 1.
double press_luminance(const std::array<double, 4>& inks);
