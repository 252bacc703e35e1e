#pragma once

#include <cstdint>

// The colours that a brush took up on the mixer's pad: 400 bytes from there, and the grid of 100 x 100 colours that
// they spread over the dab.
void mixer_colours_off();
bool mixer_colours_get(void* first_copy, void* second_copy, uint8_t* flag); // false: none
void mixer_colours_put(const void* pickup, uint8_t flag);
void mixer_colours_grid(const uint32_t* colours);
bool mixer_colours_active();
uint32_t mixer_colour_at(float u, float v); // -1 to 1
