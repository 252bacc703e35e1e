#pragma once

#include "platform/toolbox/types.h"

#include <string>

// The small picture of the current brush's tip: one dab, its outline at the largest and smallest size, or at the
// largest and smallest squeeze.
void cycle_dab_preview_mode(); // a click on it

// Rows of 0x00RRGGBB on a light ground, as large as the current document shows its picture.
void draw_dab_preview(uint32_t* pixels, int16_t height, int16_t width);

// After any change of the variant: the outline at the pen follows, and the preview when it looks different now.
void refresh_dab_preview(bool redraw_now);

// Whole degrees of an angle in radians, 16.16.
std::string format_brush_angle(Fixed angle);
