#pragma once

#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"

#include <array>
#include <climits>
#include <cstdint>
#include <functional>

// Scales a picture while it streams by, row by row: reductions average areas, everything else interpolates.

// Weights of the four neighbours at -1, 0, 1 and 2 for a fraction: 4096 steps; and 256 steps in units of 1/8192.
using CubicWeight = std::array<float, 4>;
using FixedCubicWeight = std::array<int16_t, 4>;
const std::array<CubicWeight, 4096>& cubic_weights();
const std::array<FixedCubicWeight, 256>& cubic_weights_fixed();

// What a word of a row means.
enum class RowFormat {
    Colour = 0, // four 8-bit channels
    Integers = 2,
    Floats = 3,
    Mask = 4,         // a value in the top byte; the others come out undefined
    PackedColour = 5, // three channels of 10 bits
    Paint = 6,        // colours below their transparency, which count by how much paint there is; clear is 0xFF000000
};

enum class ResampleResult : int16_t { Done = 0, OutOfMemory = 1, Stopped = 2, Cancelled = -0x8000 };

// Fills a row of the source's width; takes a row of the destination's width, and stops the run by false.
using RowReader = std::function<void(uint32_t* row)>;
using RowWriter = std::function<bool(const uint32_t* row)>;

struct ResampleJob {
    int source_height = 0;
    int source_width = 0;
    int height = 0;
    int width = 0;
    RowFormat format = RowFormat::Colour;
    bool cubic = false;       // for enlargements; else bilinear
    bool cancellable = false; // by the user
    double minimum = 0;       // of integers and floats
    double maximum = 0;
    int first_needed = 0, end_needed = INT_MAX; // rows of the result; the others may be left out
};

ResampleResult resample_rows(const ResampleJob& job, const RowReader& read, const RowWriter& write);

// The same for pictures whose rows can be had and taken in any order: on all threads. `after_some` hears on the
// caller's thread how many rows were made since the last time.
using PlacedRowReader = std::function<void(int row, uint32_t* pixels)>;
using PlacedRowWriter = std::function<void(int row, const uint32_t* pixels)>;
ResampleResult resample_picture(const ResampleJob& job, const PlacedRowReader& read, const PlacedRowWriter& write,
                                const std::function<void(int rows)>& after_some);

// Mask rows with a filter of the caller's choice.
ResampleResult shrink_rows_mask8(const ResampleJob& job, const RowReader& read, const RowWriter& write);
ResampleResult cubic_rows_mask8(const ResampleJob& job, const RowReader& read, const RowWriter& write);

// Moves the rows of a rectangle between a database and the engine, from the top down. Writing shows progress, from
// `progress_base` on by `progress_step` a row.
struct database_row_cursor {
    picture_database database;
    int rows_done = 0;
    int height = 0;
    int width = 0;
    int left = 0;
    int top = 0;
    float progress_base = 0;
    float progress_step = 0;
};
void read_database_row(database_row_cursor& cursor, uint32_t* row);
void write_database_row(database_row_cursor& cursor, const uint32_t* row);
void read_mask_row(database_row_cursor& cursor, uint32_t* row);
void write_mask_row(database_row_cursor& cursor, const uint32_t* row);

// A paper texture in another size, still without seams; null when the size stays, or memory runs out.
Handle scale_texture_handle(Handle texture, Fixed factor);
