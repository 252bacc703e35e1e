#pragma once

#include <cstdint>

// Lets the named values "current-color" (the selected colour's hue word) and "current-color-rgb" follow the selected
// colour, and set it when a panel changes them. Start-up step, before the layouts are read.
void connect_colour_sources();

uint32_t get_current_paper_color(); // 0x00RRGGBB, which new documents take
