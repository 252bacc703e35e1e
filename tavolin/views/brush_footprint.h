#pragma once

#include "bristlon/host/brush_variant.h"
#include "platform/toolbox/types.h"

#include <optional>

// How large a brush appears on the screen, in pixels, for the outline under the pointer.

int dab_side(const BrushVariant& brush, double zoom); // of a square that holds the dab

struct BrushFootprint {
    float radius_x = 1;
    float radius_y = 1;
    float angle = 0; // degrees, clockwise
    bool turns_with_bearing = false;
};
BrushFootprint brush_footprint(const BrushVariant& brush, double zoom, double tilt); // 0 upright to 1

// By which a turned view turns its angle on the screen; radians, anticlockwise. What follows the hand stays.
double angle_by_view(const BrushVariant& brush, Fixed view_rotation);

// A rake touches the paper with several bristles in a row: the places of its outermost ones, from the pen.
struct RakeEnds {
    float x1 = 0, y1 = 0;
    float x2 = 0, y2 = 0;
};
std::optional<RakeEnds> rake_ends(const BrushVariant& brush, double zoom, double heading); // of the stroke, radians
