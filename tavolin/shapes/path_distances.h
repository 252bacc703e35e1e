#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/types.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/pixels/edge_distances.h"
#include "tavolin/shapes/frisket_widening.h"
#include "tavolin/shapes/outline_tracing.h"

#include <vector>

// Without curves, which it follows more closely than what is drawn of them.
OwnedFrisket frisket_as_polygon(const frisket& path);

// What paths select together, 255 for all of a pixel: each is laid over those before it, or cut out of them when it is
// inverted. None is softened.
ByteArea covered_by_friskets(FrisketSpan paths, const Rect& area);

// What paths select together, measured: every pixel around knows how far it lies from the edge. Outlines at any
// distance follow from that, however the paths cross, touch and hold each other.
class PathDistances
{
public:
    // `farthest` is the largest distance that will be asked for, below 0 inside. What lies far beyond the picture is
    // cut off.
    PathDistances(FrisketSpan paths, const Rect& picture, double farthest);

    const Rect& Area() const { return m_distances.Area(); } // that was measured

    // All that is selected, widened by so many pixels, or narrowed when it is below 0: outlines with their holes.
    std::vector<OwnedFrisket> OutlinesAt(double distance) const { return OutlinesAt(distance, Area()); }

    // The same within a part of the area. For some pixels `beyond`, all goes on as it is at that part's edge.
    std::vector<OwnedFrisket> OutlinesAt(double distance, const Rect& within, int beyond = 0) const;

private:
    std::vector<OwnedFrisket> TraceAt(double distance, const Rect& within, int beyond, SimplifyOutline simplify) const;
    void SharpenCorners(const frisket& path, double farthest);
    void SharpenCorner(PlanePoint corner, PlanePoint in, PlanePoint out, int side, double reach);

    EdgeDistances m_distances;
};
