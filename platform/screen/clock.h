#pragma once

#include <cstdint>

// The one monotonic clock behind ticks, timers and input times. On the memory screen it stands still
// until a test advances it.
uint64_t clock_milliseconds();
