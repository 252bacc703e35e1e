#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <span>
#include <vector>

struct frisket;

// The outline of a line that is drawn with some width. Coordinates are 16.16 pixels.

enum class LineCap { Butt = 0, Round = 1, Square = 2 };
enum class LineJoin { Miter = 0, Round = 1, Bevel = 2 };

struct LineStyle {
    Fixed width = 0x10000;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
    Fixed miter_limit = 0x10000; // corners whose tip is longer, in widths, are cut
};

// How far the polygons that stand for arcs may stray from them.
enum class ArcPrecision { Drawing, HitTest };

// Closed polygons, whose last point repeats the first; filled by the nonzero rule they cover the line. An open line
// gives one, a closed one, whose last point repeats its first, two: one for either side.
using OutlinePolygon = std::vector<TNxPoint>;
std::vector<OutlinePolygon> stroke_outline(std::span<const TNxPoint> line, bool closed, const LineStyle& style,
                                           ArcPrecision precision = ArcPrecision::Drawing);

// The same as a picked path of the selection; of a closed line the inner side is its hole. Null when the line has no
// length. The caller owns it.
frisket* stroke_outline_frisket(std::span<const TNxPoint> line, bool closed, const LineStyle& style);
