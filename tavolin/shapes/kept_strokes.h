#pragma once

#include "tavolin/shapes/stroke_outline.h"

#include <memory>
#include <vector>

struct shape;

// The polygons of a shape's stroke, for drawing at a scale. Those of long outlines take a while to make, and a view
// needs them for each tile that it draws: so they are kept as long as the outline stays the same. For any thread.
std::shared_ptr<const std::vector<OutlinePolygon>> kept_stroke_polygons(const shape& object, double scale);
