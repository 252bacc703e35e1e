#pragma once

#include <cstdint>

// The two colours of the painter, and what is painted with them, can be kept to those that printing inks can show.

bool printable_colours_shown();
void set_printable_colors_only(bool on);

// While that is on: a colour 0x00RRGGBB as it would be printed.
void cmyk_preview_color(uint32_t* colour);
