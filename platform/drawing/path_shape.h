#pragma once

#include "platform/drawing/cairo_objects.h"

#include <span>

// A path is kept as the current path of a context that never draws.
struct Path::Shape {
    Shape();
    CairoContext cairo;
};

// The union of rectangles, which may come in any order.
NativeRegion region_from_runs(std::span<const RECT> runs);
