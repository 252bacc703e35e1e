#pragma once

#include "nxcore/geometry/plane_point.h"

#include <cstdint>

// The colour wheel: a ring of hues around a triangle of one hue, white at its upper left corner, black at its lower
// left one and the pure colour at the right. Points count from the upper left corner of the square around the wheel,
// y downwards. Colours are hue words 0xHHSSLL00.

class WheelGeometry
{
public:
    WheelGeometry(double size, double ring_width);

    // --- The ring; hue 0 lies below the centre, and hues grow clockwise
    bool IsOnRing(PlanePoint point) const;
    uint8_t HueAt(PlanePoint point) const;       // of any point, by its angle
    double RingCoverage(PlanePoint point) const; // 0 to 1, soft at the edges

    // --- The triangle
    bool IsInTriangle(PlanePoint point) const;
    PlanePoint ClampToTriangle(PlanePoint point) const;
    uint32_t ColourAt(PlanePoint point, uint8_t hue) const;
    PlanePoint PointOf(uint32_t hls) const;
    double TriangleCoverage(PlanePoint point) const;

    double centre;
    double outer_radius, inner_radius;
    double left, right, top, bottom; // of the triangle
    double soft_edge = 2;            // pixels

private:
    double WidthAt(double y) const; // of the triangle
    bool IsBelow(PlanePoint point) const;
    bool IsAbove(PlanePoint point) const;

    const int m_ring_centre;
};

// As hls_to_rgb, in floating point: without steps between neighbouring colours. 0x00RRGGBB.
uint32_t smooth_hls_to_rgb(uint32_t hls);
