#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"
#include "tavolin/effects/mosaic/record_pool.h"

#include <optional>
#include <vector>

// The outline of a tile: a closed polygon in 16.16 pixels of the picture.

using TilePoints = std::vector<TNxPoint, MosaicMemory<TNxPoint>>;

class TilePolygon
{
public:
    TilePolygon() = default;
    explicit TilePolygon(TilePoints points); // the last one is joined to the first

    const TilePoints& Points() const { return m_points; }
    const TNxRect& Bounds() const { return m_bounds; } // of the points, all sides within

    double Area() const;      // in square pixels
    bool IsClockwise() const; // on the screen
    TilePolygon Clockwise() const;
    bool Contains(TNxPoint place) const;
    TNxPoint Middle() const; // of the bounds

private:
    double SignedArea() const;

    TilePoints m_points;
    TNxRect m_bounds = {0, 0, 0, 0};
};

bool bounds_meet(const TNxRect& a, const TNxRect& b);

// All sides moved outwards by so much; very sharp corners are cut off. Nothing: no polygon is left.
std::optional<TilePolygon> tile_polygon_outline(const TilePolygon& polygon, Fixed by);

// All sides moved inwards. Sides that become too short for it disappear.
std::optional<TilePolygon> tile_polygon_inset(const TilePolygon& polygon, Fixed by);

// What is left of a polygon without another one: any number of pieces. There are no holes: another one that lies wholly
// inside of it changes nothing.
std::vector<TilePolygon> tile_polygon_subtract(const TilePolygon& polygon, const TilePolygon& without);
