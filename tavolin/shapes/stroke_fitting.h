#pragma once

#include "tavolin/document/shape.h"

#include <span>
#include <vector>

// A line that was drawn by hand, as an outline of few smooth curves. Points are 16.16 pixels.

// Without points that lie on each other, or in the middle of a straight line.
std::vector<TNxPoint> reduce_stroke_points(std::span<const TNxPoint> points);

// At least two points. The end of a closed one is its beginning, and is not repeated.
std::vector<ShapePoint> fit_stroke(std::span<const TNxPoint> points, bool closed);
