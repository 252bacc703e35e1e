#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/frisket.h"

#include <functional>
#include <span>
#include <vector>

// A number for each pixel of an area; the outlines run between the pixels below 0 and all others, through the places
// where the numbers between two neighbours would be 0.
struct TracedArea {
    Rect area;
    int beyond; // what counts around the area, above 0
    std::function<void(int row, std::span<int> numbers)> read;
};

// Leaves of a closed outline, whose last point repeats the first, the points that it needs.
using SimplifyOutline = void (*)(std::vector<TNxPoint>& outline);

// Paths that run clockwise on the screen, with their holes as children; what lies in a hole stands for itself. Outlines
// too small to be seen are left out.
std::vector<OwnedFrisket> trace_outlines(const TracedArea& traced, SimplifyOutline simplify);

// What a simplified outline becomes there. Null: it is left out.
OwnedFrisket path_of_outline(std::vector<TNxPoint> outline);
