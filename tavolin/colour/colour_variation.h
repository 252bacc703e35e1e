#pragma once

#include <cstdint>

// A colour, 0x00RRGGBB, as the next dab of a brush with varying colours might show it.
uint32_t varied_color(uint32_t colour);
