#pragma once

#include <cstdint>

// The named values through which panels show and change colours: "current-color" (the selected colour's hue word),
// "current-color-rgb", and "current-paper-color", which new documents take. Start-up step, before the layouts are read.
void make_colour_sources();

uint32_t get_current_paper_color(); // 0x00RRGGBB
