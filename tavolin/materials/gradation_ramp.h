#pragma once

#include <cstdint>

// The colours of the current gradation from end to end, for brushes that paint with it.
inline constexpr int gradation_ramp_size = 4097;
uint32_t*& gradation_ramp(); // null until it is built
void build_gradation_ramp();
