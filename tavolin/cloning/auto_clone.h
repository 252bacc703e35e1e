#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <optional>

struct picture;

// Covers the selected part of the current document with dabs of a cloning brush at random places, as one step of Undo.
// Without a count it goes on until the painter stops it.
void auto_clone(std::optional<int32_t> count = std::nullopt);

// An area in equal blocks, for pictures that do not fit into the memory.
struct BlockGrid {
    int columns = 1, rows = 1;

    int Count() const { return columns * rows; }
    Rect Block(const Rect& area, int number) const; // row by row; what is left over lies in none
};

// The tiles of a picture under a rectangle, and one row and one column more; 0 when they do not meet.
uint16_t count_touched_tiles(const Rect& area, const picture& target);
