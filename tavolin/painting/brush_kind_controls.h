#pragma once

struct BrushVariant;

// Greys the controls of values that mean nothing for this variant.
void enable_brush_controls(const BrushVariant& variant);
