#pragma once

#include "bristlon/dynamic/oil/oil_point.h"
#include "nxcore/geometry/rect.h"

#include <array>

namespace bristlon
{

// The quadrilateral between two places of an oil brush, cut into rows. Its two sides, where the ends of the brush went,
// are smoothed; the brush itself leaves no edge.
class OilQuad
{
public:
    OilQuad(const OilRibLine& from, const OilRibLine& to);

    // Inside a picture; empty when there is nothing to paint.
    TNxRect Bounds(int width, int height) const;

    // One row. Columns up to `inner_first` and from `inner_end` on are smoothed.
    struct Row {
        int first = 0, inner_first = 0, inner_end = 0, end = 0;
        float left_origin = 0, left_slope = 1; // coverage rises from here
        float right_origin = 0, right_slope = 1;

        // Where in the sweep a column lies: along from 0 (old place) to 1, across from the brush's first end.
        float start = 0;
        float along = 0, along_step = 0;
        float across = 0, across_step = 0;
    };
    // False where the row misses it.
    bool CutRow(int row, const TNxRect& bounds, Row& cut) const;

private:
    struct Crossing {
        float x;
        float along, across;
        int side; // 0 left, 1 right; -1 on the brush
    };
    struct Side {
        OilPoint from, to;
        float reach = 0; // columns that one row of it crosses
        float slope = 1; // of the coverage
        float XAt(float y) const { return from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y); }
    };

    bool IsAtCorner(int row) const;
    const Side* SideNear(float x, float y, bool on_left) const;

    const OilRibLine m_from, m_to;
    std::array<Side, 2> m_sides;
    std::array<int, 2> m_corner_rows; // of the two middle corners
};

} // namespace bristlon
