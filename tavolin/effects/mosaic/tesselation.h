#pragma once

#include "tavolin/effects/mosaic/delaunay.h"
#include "tavolin/effects/mosaic/tile_polygon.h"

#include <functional>
#include <optional>
#include <vector>

struct canvas;

enum class TesselationKind : int16_t {
    Triangles = 1,
    CirclesMiddles = 2, // cells around the points, with corners at the middles of the circles around the triangles
    TrianglesMiddles = 3,
};

// Points on a picture, and the triangles or cells that they make.
class Tesselation
{
public:
    Tesselation(int height, int width);

    int PointCount() const { return int(m_points.size()); }

    // Only within the picture. False: another point lies there.
    bool AddPoint(PlanePoint place);

    // Some hundred random points, also a little beyond the picture: anywhere, or apart from each other. `density`
    // tells, from 0 to 1, how close they may come to each other at a place.
    void Scatter();
    void Spread(const std::function<double(PlanePoint place)>& density = nullptr);

    // Without those that reach beyond the picture as a whole. A colour is taken at `middle`.
    struct Part {
        std::vector<PlanePoint> corners;
        PlanePoint middle;
    };
    std::vector<Part> Parts(TesselationKind kind) const;

private:
    PlanePoint RandomPlace() const;
    bool Insert(PlanePoint place);

    const double m_height, m_width;
    DelaunayTriangulation m_triangles;
    std::vector<PlanePoint> m_points;
};

// The painter places points in the document; they become the tiles of a new mosaic.
void make_tesselation();
