#pragma once

#include <cstdint>

namespace bristlon
{

// The current gradation's colour from its start (0) to its end (1); 0 when there is none.
uint32_t gradient_at(float position);

} // namespace bristlon
