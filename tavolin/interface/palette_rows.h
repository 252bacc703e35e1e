#pragma once

#include "tavolin/interface/palette_item.h"

#include <span>
#include <vector>

// Items below each other, as they stand in most palettes. Heights are those at scale 1.
struct PaletteRow {
    struct Cell {
        PaletteItem* item; // null: stays free
        int width = 0;     // 0: shares what the others leave
    };
    std::vector<Cell> cells;
    int height;
};

int height_of_rows(std::span<const PaletteRow> rows); // with margins, in pixels
void place_rows(std::span<const PaletteRow> rows, int width);
