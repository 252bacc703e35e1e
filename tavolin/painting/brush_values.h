#pragma once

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
