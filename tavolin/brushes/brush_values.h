#pragma once

#include "platform/toolbox/types.h"

struct BrushVariant;

// The values of a brush that a painter changes all the time. They change the brush that the current tool paints with:
// the user's, or the tool's own.

float brush_radius();  // pixels
float brush_opacity(); // 0 to 1
float brush_grain();

float greatest_brush_radius();

// While a slider moves: the engine, the brush's outline and the size controls follow.
void set_brush_radius(float radius); // kept between one pixel and the largest brush
void set_brush_opacity(float opacity);
void set_brush_grain(float grain);

// When it is let go: rebuilds the dab and writes the value into scripts.
void commit_brush_radius();
void commit_brush_opacity();
void commit_brush_grain();

// Older scripts set the sizes of a brush by their middle and their reach to both sides, as logarithms.
Fixed brush_size_centre(const BrushVariant& variant);
void set_brush_size_centre(float centre);
void commit_brush_size_centre();
Fixed half_brush_size_range(const BrushVariant& variant);
void set_half_brush_size_range(float half);
void commit_half_brush_size_range();
