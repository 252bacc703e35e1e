#pragma once

struct BrushVariant;

// Wet paint and ink have no relief: they draw colour alone. True when the variant wanted more.
bool withdraw_depth(BrushVariant& variant);

// Greys the controls of values that mean nothing for this variant.
void enable_brush_controls(const BrushVariant& variant);
