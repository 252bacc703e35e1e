#pragma once

#include "bristlon/host/picture.h"

#include <cstdint>
#include <vector>

// A small picture that repeats in all directions.
struct PatternTile {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels; // row by row
    WrapKind kind = WrapKind::Plain;
    int shift = 0; // pixels, from one row or column of tiles to the next

    void GetRun(int row, int column, int count, uint32_t* run) const;
};
