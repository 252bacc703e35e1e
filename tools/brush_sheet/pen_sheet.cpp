// Writes a picture of the shipped brushes under a pen that gives 200 samples a second: at a third of their usual size,
// at it and at three times it, each by a slow hand, by a fast one and to and fro; below in white and red over dry
// paint. Three places follow, three times as large.
// usage: pen_sheet FILE.png [paper=NAME] [CATEGORY or BRUSH...]
#include "tools/brush_sheet/specimens.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/engine/engine_state.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int width = 1100, gap = 14;
constexpr int loupe = 3, loupe_width = width / 3 / loupe, loupe_height = 70;

constexpr double samples_a_second = 200;

struct Column {
    float scale;
    int left, right;
};
constexpr Column column_of_size[] = {{1 / 3.0f, 12, 170}, {1, 185, 450}, {3, 465, 1088}};

struct Hand {
    double speed;            // pixels a second
    double rest;             // seconds until it moves at full speed, and before it stops
    double landing, lifting; // seconds
    double pressure;
};
constexpr Hand slow = {160, 0.12, 0.08, 0.08, 0.6}, fast = {2200, 0, 0.025, 0.05, 0.8};

// From left to right in a shallow bow. The hand starts and ends at rest when it is slow, and in the air when it is
// fast; its pressure is never quite even, and it trembles a little.
std::vector<BrushSavePnt> bow(double left, double right, double y, double depth, const Hand& hand,
                              double first_time = 0)
{
    constexpr double ticks_a_second = 62.5, tremor = 0.25;
    const double seconds = std::max((right - left) / hand.speed + hand.rest, 0.03);
    const int samples = int(seconds * samples_a_second);
    double way = 0; // in the time that passed at full speed
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= samples; ++i) {
        const double time = i / samples_a_second;
        const double from_end = std::min(time, seconds - time);
        const double down = std::min({time / hand.landing, (seconds - time) / hand.lifting, 1.0});
        const double touch = down * down * (3 - 2 * down);
        const double part = std::clamp(way / (seconds - hand.rest), 0.0, 1.0);
        way += (hand.rest > 0 ? std::min(from_end / hand.rest, 1.0) : 1) / samples_a_second;
        const double pressure = std::clamp(hand.pressure * touch * (1 + 0.15 * std::sin(part * 7)), 0.02, 1.0);
        const double x = std::lerp(left, right, part) + tremor * std::sin(time * 47);
        const double sag = y + depth * std::sin(part * 6.28) + tremor * std::sin(time * 53 + 1);
        points.push_back({.x = Fixed(x * 65536),
                          .y = Fixed(sag * 65536),
                          .time = int32_t((first_time + time) * ticks_a_second),
                          .pressure = Fixed(pressure * 65536),
                          .wheel = 0x10000});
    }
    return points;
}

// To and fro without lifting.
std::vector<BrushSavePnt> filling(double left, double right, double top, double bottom, double step)
{
    std::vector<BrushSavePnt> points;
    constexpr Hand brisk = {900, 0, 0.001, 0.001, 0.65};
    double time = 0;
    for (int row = 0; top + row * step <= bottom; ++row) {
        std::vector<BrushSavePnt> next = bow(left, right, top + row * step, 0, brisk, time);
        for (BrushSavePnt& point : next) { // slanted, so that the rows join
            const double part = (point.x / 65536.0 - left) / (right - left);
            point.y += Fixed(part * step * 65536);
            if (row % 2)
                point.x = Fixed((left + right) * 65536) - point.x;
        }
        time += (right - left) / brisk.speed;
        points.insert(points.end(), next.begin(), next.end());
    }
    return points;
}

// From its middle to its side.
float reach_of(const BrushVariant& brush)
{
    const float reach = brush.stroke_type == StrokeType::Rake ? brush.radius * brush.bristle_scale : brush.radius;
    return std::max(reach, 2.0f);
}

// Both hands, and what there is room for below them.
void paint_column(Trial& painting, const Column& column, int top, int bottom, uint32_t first, uint32_t second)
{
    resize_brush(painting.brush.radius * column.scale);
    const double r = reach_of(current_variant()), inset = std::min(r, (column.right - column.left) / 3.0);
    const double left = column.left + inset, right = column.right - inset, bend = std::min(r / 3, 8.0);
    double y = top + gap + r;
    use_colour(first);
    painting.Stroke(bow(left, right, y, bend, slow));
    y += 2 * r + gap;
    use_colour(second);
    painting.Stroke(bow(left, right, y, bend, fast));
    y += 2 * r + gap;
    if (y + 2 * r < bottom - gap)
        painting.Stroke(filling(left, right, y, std::min(bottom - gap - 2 * r, y + 90), std::max(1.2 * r, 3.0)));
}

void lay_ground(int top, int bottom)
{
    constexpr uint32_t dry_paint[] = {sand, 0x4C6B3C, 0x9FB6C4, 0x27364F};
    constexpr int band = 46;
    for (int i = 0; i * band < width; ++i)
        fill_area(dry_paint[i % 4], i * band, top, std::min((i + 1) * band, width), bottom);
}

// Three times as large, pixel by pixel.
void enlarge(const Picture& from, int left, int top, Picture& to, int to_left, int to_top)
{
    for (int v = 0; v < loupe_height * loupe; ++v)
        for (int h = 0; h < loupe_width * loupe - 4; ++h) {
            const int x = std::clamp(left + h / loupe, 0, from.width - 1);
            const int y = std::clamp(top + v / loupe, 0, from.height - 1);
            to.pixels[size_t((to_top + v) * to.width + to_left + h)] = from.pixels[size_t(y * from.width + x)];
        }
}

void wet_for_lifting(Trial& painting, int bottom)
{
    const ShippedBrush& wash = digital_watercolours[0];
    current_variant() = made_from(wash);
    resize_brush(60);
    painting.Stroke(filling(40, width - 40, 40, bottom - 60, 50));
    current_variant() = painting.brush;
}

Picture paint(const Specimen& specimen)
{
    const double largest = 3 * reach_of(made_from(*specimen.brush));
    const int half = std::max(int(4 * largest) + 3 * gap, 130), height = 2 * half;
    Trial painting(specimen, width, height);
    const bool lifts = painting.brush.pen_type == PaintMethod::DigitalWetRemoveDensity;
    const bool needs_paint =
        painting.brush.resat == 0 || find_method(painting.brush.pen_type).category == MethodCategory::Eraser;
    if (!lifts)
        lay_ground(needs_paint ? 0 : half, height);
    else
        wet_for_lifting(painting, height);
    for (const Column& column : column_of_size) {
        paint_column(painting, column, 0, half, painting.ink, painting.ink);
        paint_column(painting, column, half, height, 0xFFFFFF, red);
    }
    const Picture painted = painting.Result();

    Picture result(width, height + loupe_height * loupe + 4);
    std::ranges::copy(painted.pixels, result.pixels.begin());
    const double r = reach_of(painting.brush);
    enlarge(painted, 8, gap / 2, result, 0, height + 4);
    enlarge(painted, column_of_size[1].left, int(gap + r) - loupe_height / 3, result, width / 3, height + 4);
    enlarge(painted, column_of_size[2].right - loupe_width, int(2 * gap + 4 * largest) - loupe_height * 2 / 3, result,
            2 * (width / 3), height + 4);
    return result;
}

} // namespace

int main(int count, char** arguments)
{
    return write_sheet(count, arguments, 1, paint);
}
