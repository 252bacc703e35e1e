#pragma once

#include "bristlon/host/brush_variant.h"
#include "platform/toolbox/types.h"

#include <memory>
#include <vector>

// The coverage of one dab, 0 to 255 a pixel.
struct DabMask {
    DabMask(int16_t rows, int16_t columns, int16_t centre_row, int16_t centre_column)
        : rows(rows),
          columns(columns),
          centre_row(centre_row),
          centre_column(centre_column),
          coverage(new uint8_t[size_t(rows) * size_t(columns)]())
    {
    }

    const uint8_t* row(int row) const { return coverage.get() + size_t(row) * size_t(columns); }
    uint8_t* row(int row) { return coverage.get() + size_t(row) * size_t(columns); }

    // What it covers with its centre at a point.
    Rect RectAt(Point where) const
    {
        return {int16_t(where.v - centre_row), int16_t(where.h - centre_column), int16_t(where.v - centre_row + rows),
                int16_t(where.h - centre_column + columns)};
    }

    int16_t rows, columns;
    int16_t centre_row, centre_column;
    std::unique_ptr<uint8_t[]> coverage;
};

// One prebuilt dab: the same shape at all places that it can have within a pixel.
struct DabRecord {
    Fixed size = 0;        // radius
    Fixed forward[4] = {}; // from the unit dab to pixels; only with several angles
    DabProfile profile{};
    int16_t phases = 1;         // places along each axis: 1, 2, 4 or 8
    std::vector<DabMask> masks; // to the right fastest
};
