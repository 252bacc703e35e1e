#pragma once

#include <cstdint>

// The colour 0x00RRGGBB in which previews show what a mask protects.
uint32_t mask_display_color();
void set_mask_display_colour(uint32_t colour); // recorded in scripts
