#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/types.h"
#include "tavolin/shapes/scan_converter.h"

#include <cstdint>

// Keeps what lies in the rectangle. False: nothing of the line is left.
bool cut_segment(PlanePoint& a, PlanePoint& b, const Rect& to);

// Draws straight lines with smooth edges into rows of pixels 0x00RRGGBB. Lines of one colour cross without a knot.
class SegmentDrawer
{
public:
    // `bounds` tells which pixels the rows are; places of lines count like its sides.
    SegmentDrawer(uint32_t* pixels, const Rect& bounds);

    // A line through the middles of pixels; one between equal points is a dot as long as it is wide.
    void Add(double x0, double y0, double x1, double y1, double width = 1);
    void Draw(uint32_t colour, uint16_t opacity = 0xFFFF); // all that was added

private:
    void Begin();

    uint32_t* const m_pixels;
    const Rect m_bounds;
    CScanConverter m_converter;
};
