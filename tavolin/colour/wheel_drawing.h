#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/colour/wheel_geometry.h"

// How colour wheels look, in palettes and in layouts.

// The ring and the triangle of one hue; grey and faint while no colour can be picked.
NativeBitmap paint_colour_wheel(const WheelGeometry& geometry, int size, uint8_t hue, bool grey);

struct WheelMarkers {
    double hue_width = 15; // along the ring
    float point_size = 2;  // half the side of the square in the triangle
    float line = 1;
    uint32_t colour = 0xFF000000; // with a light rim, to be seen on every colour
};
void draw_wheel_markers(Graphics& graphics, const WheelGeometry& geometry, uint32_t hls, PlanePoint at,
                        const WheelMarkers& markers);

constexpr uint8_t hue_of(uint32_t hls)
{
    return uint8_t(hls >> 24);
}
