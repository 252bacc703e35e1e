#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/types.h"

#include <algorithm>
#include <array>

namespace bristlon
{

// A cell of a nozzle picture, turned and scaled about its middle and put onto a point of the target.
class TurnedCell
{
public:
    // `centre` is the point of the nozzle that lands on `position` (x, y; 16.16); `angle` counts 65536ths of a turn.
    // The margin, in pixels of the target, belongs to what is covered.
    TurnedCell(const Rect& cell, const Fixed* centre, const Fixed* position, Fixed scale, uint16_t angle,
               double margin = 0);

    Rect Bounds() const; // of the pixels whose centres are covered

    // The covered columns of a row of pixels; the last lies outside.
    struct Columns {
        int first, last;
    };
    Columns ColumnsOf(int row) const;

    // Where the centre of a target pixel lies in the nozzle, and the way to the next pixel of the row.
    struct SourcePoint {
        Fixed x, y;
    };
    SourcePoint SourceOf(int column, int row) const;
    SourcePoint Step() const;

    static double Scale(Fixed scale) { return std::max(scale, 256) / 65536.0; } // as it counts

private:
    double m_scale;
    double m_cosine, m_sine;
    PlanePoint m_centre, m_position;
    std::array<PlanePoint, 4> m_corners; // in the target, one after the other
};

} // namespace bristlon
