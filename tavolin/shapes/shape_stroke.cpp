#include "tavolin/shapes/shape_stroke.h"

#include "tavolin/document/shape_outline.h"

#include <algorithm>

LineStyle stroke_style(const shape& object)
{
    const int cap = object.cap_and_join & 0xF, join = object.cap_and_join >> 4;
    LineStyle style;
    style.width = object.stroke_width;
    style.cap = LineCap(std::min(cap, int(LineCap::Square)));
    style.join = LineJoin(std::min(join, int(LineJoin::Bevel)));
    style.miter_limit = object.miter_limit;
    return style;
}

std::vector<TNxPoint> outline_polyline(const shape& object, Fixed tolerance)
{
    std::vector<TNxPoint> line;
    if (!object.points.empty())
        line.push_back(object.points.front().anchor);
    for (int i = 0; i < segment_count(object); ++i) {
        const std::vector<CurveVertex> vertices = flatten_segment(outline_segment(object, i), tolerance);
        for (size_t k = 1; k < vertices.size(); ++k)
            line.push_back(vertices[k].point);
    }
    return line;
}

std::vector<OutlinePolygon> shape_stroke_polygons(const shape& object, double scale, ArcPrecision precision)
{
    constexpr double quarter = 0x4000;
    const auto tolerance = Fixed(std::clamp(quarter / std::max(scale, 0.01), 256.0, 4 * quarter));
    const LineStyle style = stroke_style(object);
    std::vector<OutlinePolygon> polygons;
    for_each_outline(object, [&](const shape& outline) {
        std::vector<OutlinePolygon> sides =
            stroke_outline(outline_polyline(outline, tolerance), !outline.IsOpen(), style, precision);
        std::ranges::move(sides, std::back_inserter(polygons));
    });
    return polygons;
}
