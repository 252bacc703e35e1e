#pragma once

#include <cstdint>

// The colour wheel: a ring of hues around a triangle of one hue, white at its upper left corner, black at its lower
// left one and the pure colour at the right. Points count from the upper left corner of the square around the wheel,
// y downwards. Colours are hue words 0xHHSSLL00.

struct WheelPoint {
    double x = 0, y = 0;
};

class WheelGeometry
{
public:
    WheelGeometry(double size, double ring_width);

    // --- The ring; hue 0 lies below the centre, and hues grow clockwise
    bool IsOnRing(WheelPoint point) const;
    uint8_t HueAt(WheelPoint point) const;       // of any point, by its angle
    double RingCoverage(WheelPoint point) const; // 0 to 1, soft at the edges

    // --- The triangle
    bool IsInTriangle(WheelPoint point) const;
    WheelPoint ClampToTriangle(WheelPoint point) const;
    uint32_t ColourAt(WheelPoint point, uint8_t hue) const;
    WheelPoint PointOf(uint32_t hls) const;
    double TriangleCoverage(WheelPoint point) const;

    double centre;
    double outer_radius, inner_radius;
    double left, right, top, bottom; // of the triangle
    double soft_edge = 2;            // pixels

private:
    double WidthAt(double y) const; // of the triangle
    bool IsBelow(WheelPoint point) const;
    bool IsAbove(WheelPoint point) const;

    const int ring_centre;
};

// As hls_to_rgb, in floating point: without steps between neighbouring colours. 0x00RRGGBB.
uint32_t smooth_hls_to_rgb(uint32_t hls);
