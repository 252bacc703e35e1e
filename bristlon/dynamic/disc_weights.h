#pragma once

#include <cstdint>

namespace bristlon
{

// A round stamp with a soft edge: 1 up to the inner radius, 0 from the outer one on.
struct SoftDisc {
    float x, y;
    float inner, outer;
};

constexpr int weights_at_once = 8;

// Its weights at `count` places of a row, one pixel apart, from `left + place` on. They are written in whole vectors:
// there is room for the next multiple of `weights_at_once`.
void disc_weights(const SoftDisc& disc, int left, float place, float y, int count, float* weights);

// Discs of equal size, `spacing` pixels apart, in a row that begins at the disc.
struct DiscLine {
    SoftDisc disc;
    float along_x, along_y; // of length 1
    float length, spacing;
};

// Rows of a tile's cells, from a pixel of the picture on. Their columns are a multiple of `weights_at_once`.
struct CellWindow {
    uint32_t* cells;
    int left, top;
    int columns, rows;
};

// Add weights, so many times, to cells that hold floats. Along a line the number changes.
void add_disc(const SoftDisc& disc, float times, const CellWindow& window);
void add_line(const DiscLine& line, float times, float times_at_end, const CellWindow& window);

bool are_all(const CellWindow& window, uint32_t value);

} // namespace bristlon
