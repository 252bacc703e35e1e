#include "tavolin/views/tools/transform_marks.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "tavolin/document/pixels/transform_quad.h"

#include <array>

namespace Tools
{

namespace
{

constexpr uint32_t dark = 0xE6191919, light = 0xE6E6E6E6, shade = 0x40000000, black = 0xFF000000;

FRect square_around(quad_point centre, double side)
{
    return {float(centre.x - side / 2), float(centre.y - side / 2), float(side), float(side)};
}

void draw_side(Graphics& graphics, quad_point from, quad_point to, float scale)
{
    const double length = quad_point_distance(from, to), gap = 4 * scale;
    if (length <= 2 * gap)
        return;
    const quad_point step = gap / length * (to - from), start = from + step, end = to - step;
    const auto draw = [&](const Stroke& stroke) {
        graphics.Line(float(start.x), float(start.y), float(end.x), float(end.y), stroke);
    };
    draw({.colour = light, .width = 4 * scale / 3, .round = false, .dashes = {}});
    draw({.colour = dark, .width = 4 * scale / 3, .round = false, .dashes = {4 * scale, 4 * scale}});
}

void draw_handle(Graphics& graphics, quad_point place, bool is_round, float scale)
{
    const auto outline = [&](double side) {
        Path path;
        return is_round ? path.Ellipse(square_around(place, side)) : path.Rectangle(square_around(place, side));
    };
    graphics.FillPath(outline(8 * scale), shade);
    graphics.StrokePath(outline(8 * scale), {.colour = dark, .width = 4 * scale / 3, .round = false, .dashes = {}});
    graphics.StrokePath(outline(10 * scale), {.colour = light, .width = scale, .round = false, .dashes = {}});
}

void draw_centre(Graphics& graphics, quad_point place, float scale)
{
    draw_handle(graphics, place, true, scale);
    for (const quad_point towards : std::array<quad_point, 4>{{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}}) {
        const quad_point from = place + 2 * scale * towards, to = place + 8 * scale * towards;
        graphics.Line(float(from.x), float(from.y), float(to.x), float(to.y),
                      {.colour = black, .width = 4 * scale / 3, .round = false, .dashes = {}});
    }
}

} // namespace

void draw_transform_marks(Graphics& graphics, const quad_handles& handles)
{
    const float scale = float(theme::scaled(100)) / 100;
    for (size_t i = 0; i < 4; ++i) {
        draw_side(graphics, handles.corners[i], handles.sides[i], scale);
        draw_side(graphics, handles.sides[i], handles.corners[(i + 1) % 4], scale);
    }
    for (size_t i = 0; i < 4; ++i) {
        draw_handle(graphics, handles.sides[i], false, scale);
        draw_handle(graphics, handles.corners[i], true, scale);
    }
    draw_centre(graphics, handles.centre, scale);
}

} // namespace Tools
