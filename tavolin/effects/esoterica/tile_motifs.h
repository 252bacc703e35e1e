#pragma once

#include "nxcore/geometry/plane_point.h"

#include <span>
#include <utility>
#include <vector>

// Lines that repeat over a plane and divide it into tiles.

struct TileMotif {
    std::vector<PlanePoint> points;
    std::vector<std::pair<int, int>> lines; // between two points
    PlanePoint a, b;                        // from one repetition to its neighbours
    double scale = 1;                       // in proportion to the others
};

enum class TilePattern : int {
    Hexagons = 2, // stored numbers
    Squares = 3,
    Triangles = 4,
    Crosses = 5,
    Dodecagons = 6,
    CutDodecagons = 7,
};
TileMotif tile_motif(TilePattern pattern);
