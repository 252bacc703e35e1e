#pragma once

#include "nxcore/geometry/plane_point.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace bristlon
{

// A corner with its place in the ribbon: `along` runs from 0 to 1 through a segment, `across` from edge to edge.
struct RibbonCorner {
    FloatPoint at;
    float along = 0, across = 0;
};

// What a ribbon is like at one end of a segment.
struct RibbonEnd {
    FloatPoint at;
    float half_width = 0;
    float opacity = 0;
    uint32_t color = 0;
    float pattern = 0; // how far along the stroke, in pattern lengths
};

struct RibbonSegment {
    RibbonEnd from, to;
};

struct RibbonTriangle {
    std::array<RibbonCorner, 3> corners;
    size_t segment = 0;
};

// Turns a stroke into triangles. A segment is done once the next one, or the end of the stroke, decides how it joins:
// the inner edges meet, the outer ones are closed by a fan.
class Ribbon
{
public:
    // From the last point to a new one. Points in the same place change nothing.
    void Extend(const RibbonEnd& from, const RibbonEnd& to);
    void Finish();

    // What became ready, until `Clear`; triangles name segments by their place in the list.
    const std::vector<RibbonTriangle>& triangles() const { return m_triangles; }
    const std::vector<RibbonSegment>& segments() const { return m_segments; }
    void Clear();

private:
    struct Open { // the segment that waits for its join
        RibbonSegment segment;
        FloatPoint direction;
        float length = 0;
        std::array<FloatPoint, 2> start_edges; // on either side of the way
    };

    void DrawBody(const std::array<FloatPoint, 2>& end_edges);
    struct Fan { // around a point, from one edge to another
        FloatPoint centre, from, to;
        float angle = 0, radius = 0;
        float across = 0;
    };
    void DrawFan(const Fan& fan);

    std::optional<Open> m_open;
    std::vector<RibbonTriangle> m_triangles;
    std::vector<RibbonSegment> m_segments;
};

} // namespace bristlon
