#include "tavolin/colour/wheel_drawing.h"

#include "tavolin/document/pixels/colour_blending.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr uint32_t marker_halo = 0xC0FFFFFF;

uint32_t premultiplied(uint32_t rgb, double coverage)
{
    const auto part = [&](int shift) { return uint32_t((rgb >> shift & 0xFF) * coverage + 0.5) << shift; };
    return uint32_t(coverage * 255 + 0.5) << 24 | part(16) | part(8) | part(0);
}

void stroke_marker(Graphics& graphics, const Path& path, const WheelMarkers& markers)
{
    graphics.StrokePath(path, {marker_halo, 3 * markers.line, true, {}});
    graphics.StrokePath(path, {markers.colour, markers.line, false, {}});
}

// A square with a tick at each side.
Path cross_hair(float x, float y, float size)
{
    Path path;
    path.Rectangle({x - size, y - size, 2 * size, 2 * size});
    for (const auto& [dx, dy] : {std::pair{-size, 0.0f}, {size, 0.0f}, {0.0f, -size}, {0.0f, size}})
        path.MoveTo(x + dx, y + dy).LineTo(x + 3 * dx, y + 3 * dy);
    return path;
}

// A piece of the ring.
Path hue_marker(const WheelGeometry& geometry, uint8_t hue, double width)
{
    const double inner = geometry.inner_radius + 1, outer = geometry.outer_radius - 1;
    const double across = inner + outer;
    const double half = std::acos(std::clamp(1 - width * width / (2 * across * across), -1.0, 1.0)) / 2;
    const double middle = hue * 2 * std::numbers::pi / 255 + std::numbers::pi / 2;
    const auto degrees = [](double angle) { return float(angle * 180 / std::numbers::pi); };
    const auto circle = [&](double radius) -> FRect {
        return {float(geometry.centre - radius), float(geometry.centre - radius), float(2 * radius), float(2 * radius)};
    };
    return Path()
        .Arc(circle(outer), degrees(middle - half), degrees(2 * half))
        .Arc(circle(inner), degrees(middle + half), degrees(-2 * half))
        .Close();
}

} // namespace

NativeBitmap paint_colour_wheel(const WheelGeometry& geometry, int size, uint8_t hue, bool grey)
{
    constexpr uint32_t pure = 0x00FF8000;
    constexpr double grey_opacity = 128 / 255.0;
    NativeBitmap wheel(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const PlanePoint point = {double(x), double(y)};
            uint32_t hls = 0;
            double coverage = 0;
            if (geometry.IsOnRing(point)) {
                hls = uint32_t(geometry.HueAt(point)) << 24 | pure;
                coverage = geometry.RingCoverage(point);
            } else if (geometry.IsInTriangle(point)) {
                hls = geometry.ColourAt(point, hue);
                coverage = geometry.TriangleCoverage(point);
            }
            const uint32_t rgb = smooth_hls_to_rgb(hls);
            wheel.Row(y)[x] =
                grey ? premultiplied(luminance_gray(rgb), coverage * grey_opacity) : premultiplied(rgb, coverage);
        }
    return wheel;
}

void draw_wheel_markers(Graphics& graphics, const WheelGeometry& geometry, uint32_t hls, PlanePoint at,
                        const WheelMarkers& markers)
{
    stroke_marker(graphics, hue_marker(geometry, hue_of(hls), markers.hue_width), markers);
    stroke_marker(graphics, cross_hair(float(at.x), float(at.y), markers.point_size), markers);
}
