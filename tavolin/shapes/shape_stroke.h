#pragma once

#include "tavolin/shapes/stroke_outline.h"

struct shape;

// What a shape's stroke covers, with that of its holes: closed polygons, to be filled by the nonzero rule. `scale`
// tells how large the document will be seen, and with it how smooth the curves must be.
std::vector<OutlinePolygon> shape_stroke_polygons(const shape& object, double scale,
                                                  ArcPrecision precision = ArcPrecision::Drawing);

LineStyle stroke_style(const shape& object);
std::vector<TNxPoint> outline_polyline(const shape& object, Fixed tolerance); // without holes; closed ones end as begun
