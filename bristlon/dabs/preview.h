#pragma once

#include "platform/toolbox/types.h"

struct BrushVariant;

// Small pictures of the current brush, drawn into 32-bit pixels that already hold their background.

// One dab. `radius` is in pixels of the preview (16.16); an angle of exactly 0 is drawn faster.
void display_brush_dab(const uint8_t* captured_dab, Fixed radius, Fixed angle, uint8_t* pixels, int16_t height,
                       int16_t width, int16_t row_bytes);

bool variant_squeezed(const BrushVariant& brush); // its dabs are narrower one way at times

// Its outline at the largest and smallest squeeze, and at the largest and smallest size.
void display_brush_squeeze(uint32_t* pixels, int16_t height, int16_t width, int16_t row_bytes, Fixed zoom);
void brush_fpu(uint32_t* pixels, int16_t height, int16_t width, int16_t row_bytes, Fixed zoom);
