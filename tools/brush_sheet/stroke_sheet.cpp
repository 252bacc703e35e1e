// Writes a picture of what the shipped brushes paint, from their recipes, as one would try them beside a real tool: a
// stroke whose pressure swells and fades, a light and a heavy hand, a patch that is filled to and fro, colours over
// each other, and three sizes. Blenders and erasers get colours to work on, hoses a nozzle. usage: stroke_sheet
// FILE.png [paper=NAME] [CATEGORY or BRUSH...]
#include "tools/brush_sheet/specimens.h"

#include "tavolin/brushes/methods.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int cell_width = 600, cell_height = 385;

// As a hand draws it, which comes down and lifts off within a short way and is never quite straight; a point every
// four pixels.
std::vector<BrushSavePnt> line(double x, double y, double to_x, double to_y, double pressure = 0.75)
{
    constexpr double way_down = 16, sway = 1.5;
    const double length = std::hypot(to_x - x, to_y - y);
    const int steps = std::max(int(length / 4), 1);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= steps; ++i) {
        const double part = double(i) / steps, from_end = std::min(part, 1 - part) * length;
        const double touch = std::clamp(0.25 + 0.75 * from_end / way_down, 0.0, 1.0), aside = sway * std::sin(part * 5);
        points.push_back({.x = Fixed((std::lerp(x, to_x, part) + aside * (y - to_y) / length) * 65536),
                          .y = Fixed((std::lerp(y, to_y, part) + aside * (to_x - x) / length) * 65536),
                          .time = i / 2,
                          .pressure = Fixed(pressure * touch * 65536),
                          .wheel = 0x10000});
    }
    return points;
}

// To and fro without lifting, as one fills a shape.
std::vector<BrushSavePnt> hatching(double x, double y, double width, double height, double gap, double pressure)
{
    std::vector<BrushSavePnt> points;
    double from_x = x, from_y = y;
    for (int row = 1; from_y < y + height; ++row) {
        const double to_x = row % 2 ? x + width : x, to_y = from_y + gap;
        for (const BrushSavePnt& point : line(from_x, from_y, to_x, to_y, pressure)) {
            points.push_back(point);
            points.back().pressure = Fixed(pressure * 65536);
            points.back().time = int32_t(points.size()) / 2;
        }
        from_x = to_x;
        from_y = to_y;
    }
    return points;
}

void paint_colours(Trial& painting)
{
    const float radius = painting.brush.radius;
    const double r = std::max(double(radius), 2.0);
    painting.Stroke(sample_stroke(int(15 + r), int(12 + r), int(255 - 2 * r), int(106 - 2 * r), 110));
    const double hands[] = {0.2, 0.5, 1};
    for (int i = 0; i < 3; ++i)
        painting.Stroke(line(320, 28 + i * 42, 440, 28 + i * 42, hands[i]));
    double dot = 20 + r / 2;
    for (const double length : {0.1, 2.0, 6.0}) { // touches
        painting.Stroke(line(290, dot, 290 + length, dot));
        dot += std::min(2.2 * r, 40.0);
    }
    for (int i = 0; i < 2; ++i) { // a line over a dry one, and an area by short strokes side by side
        painting.Stroke(line(480 + i * 20, 30, 570 - i * 20, 30 + i * r / 2));
        let_dry();
    }
    for (double x = 480; x < 570; x += std::max(r * 1.3, 4.0))
        painting.Stroke(line(x, 70 + r / 2, x + 12, 125 - r / 2));

    const double inset = std::min(r, 25.0);
    painting.Stroke(hatching(15 + inset, 150 + inset, 170 - 2 * inset, 90 - 2 * inset, std::max(r * 0.7, 2.5), 0.7));

    const double gap = std::max(1.6 * r, 4.0);
    for (double y = 155 + inset; y < 240 - inset / 2; y += gap)
        painting.Stroke(line(225, y, 400, y));
    use_colour(red);
    painting.Stroke(line(250, 245, 330, 150));
    painting.Stroke(line(250 + std::min(gap, 20.0), 245, 330 + std::min(gap, 20.0), 150));
    use_colour(yellow);
    painting.Stroke(line(330, 245, 400, 150));
    painting.Stroke(hatching(430 + inset, 160 + inset, 140 - 2 * inset, 40, std::max(r * 0.7, 2.5), 0.7));
    use_colour(painting.ink);
    painting.Stroke(hatching(430 + inset, 200, 140 - 2 * inset, 45 - inset, std::max(r * 0.7, 2.5), 0.7));

    double x = 20;
    for (const float scale : {0.5f, 1.0f, 2.0f}) {
        resize_brush(radius * scale);
        const double wide = std::min(r * scale, 50.0), length = 110 + 50 * scale;
        painting.Stroke(sample_stroke(int(x + wide), int(265 + wide), int(length - wide), int(110 - 2 * wide), 60));
        x += length + wide + 20;
    }
}

void fill_halves()
{
    fill_area(blue, 0, 0, cell_width, cell_height / 2);
    fill_area(sand, 0, cell_height / 2, cell_width, cell_height);
}

void spread_colours(Trial& painting)
{
    const float radius = painting.brush.radius;
    fill_halves();
    const int edge = cell_height / 2;
    painting.Stroke(sample_stroke(30, edge - 60, 180, 120, 60));
    for (int i = 0; i < 7; ++i) // there and back over the edge
        painting.Stroke(line(250 + i * 14, i % 2 ? edge + 35 : edge - 35, 258 + i * 14, i % 2 ? edge - 35 : edge + 35));
    painting.Stroke(line(390, edge - 60, 390, edge + 60, 0.3));
    painting.Stroke(line(430, edge + 60, 430, edge - 60, 1));
    painting.Stroke(hatching(30, edge - 12, 170, 30, radius, 0.7)); // along the edge
    resize_brush(2 * radius);
    painting.Stroke(line(510, edge - 90, 510, edge + 90));
}

void erase_colours(Trial& painting)
{
    const float radius = painting.brush.radius;
    fill_halves();
    painting.Stroke(sample_stroke(40, 20, 250, 80, 110));
    painting.Stroke(line(330, 40, 440, 40, 0.25));
    painting.Stroke(line(330, 90, 440, 90, 1));
    painting.Stroke(hatching(60, 150, 160, 90, radius * 0.7, 0.7));
    for (int i = 0; i < 3; ++i)
        painting.Stroke(line(300, 150 + i * 12, 440, 240 - i * 12));
    resize_brush(2 * radius);
    painting.Stroke(line(510, 60, 530, 320));
}

Picture paint(const Specimen& specimen)
{
    Trial painting(specimen, cell_width, cell_height);
    if (find_method(painting.brush.pen_type).category == MethodCategory::Eraser)
        erase_colours(painting);
    else if (painting.brush.resat == 0)
        spread_colours(painting);
    else
        paint_colours(painting);
    return painting.Result();
}

} // namespace

int main(int count, char** arguments)
{
    return write_sheet(count, arguments, 2, paint);
}
