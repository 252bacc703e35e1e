#pragma once

struct BrushVariant;

namespace bristlon
{

// Watercolour brushes whose hairs grow with them (`use_feature_map`) leave a wash at any size: as wide as the brush,
// even from side to side and with a clear edge. All others leave the same water whatever their size. Knives and sprays
// keep their own shape.

// The share of its `wetness` that a brush leaves: 1 at the usual size.
float water_by_size(const BrushVariant& brush);

bool lays_even_wash(const BrushVariant& brush);

// How much a hair of such a brush carries, by its distance from the middle (0 to below 1). Few hairs pass along the
// sides of a stroke: with more in each, the sides get as much as the middle.
double even_wash_weight(double distance);

// The paint that one stroke of such a brush leaves in a place, in full amounts: 1 is its colour once. Where as much is
// in the water, the brush leaves little more, or rows laid over each other would be dark bands. 0: it never stops.
float paint_of_one_pass(const BrushVariant& brush);

} // namespace bristlon
