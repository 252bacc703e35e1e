#pragma once

#include <cstdint>

// The size in bytes of a volume that the toolbox numbers; 0 when it is gone.
uint64_t volume_capacity(int16_t volume);
