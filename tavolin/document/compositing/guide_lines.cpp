#include "tavolin/document/compositing/guide_lines.h"

#include "platform/toolbox/types.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double phi = 1.618033989;

// Lines that turn around a point on their way.
class TurnedLines
{
public:
    TurnedLines(double angle, double centre_x, double centre_y, int opacity, const GuideLineSink& sink)
        : m_cos(std::cos(angle)),
          m_sin(std::sin(angle)),
          m_x(centre_x),
          m_y(centre_y),
          m_opacity(uint16_t(std::clamp(opacity * 65536 / 100, 0, 0xFFFF))),
          m_sink(sink)
    {
    }

    void Add(uint32_t colour, double x0, double y0, double x1, double y1) const
    {
        m_sink({X(x0, y0), Y(x0, y0), X(x1, y1), Y(x1, y1), colour, m_opacity});
    }

private:
    double X(double x, double y) const { return m_x + (x - m_x) * m_cos + (y - m_y) * m_sin; }
    double Y(double x, double y) const { return m_y - (x - m_x) * m_sin + (y - m_y) * m_cos; }

    const double m_cos, m_sin, m_x, m_y;
    const uint16_t m_opacity;
    const GuideLineSink& m_sink;
};

struct Box {
    int left, top, right, bottom;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

// The largest golden rectangle in the picture, at its size and place.
Box golden_box(const GoldenGridParam& guide, const Rect& bounds)
{
    const int width = rect_width(bounds), height = rect_height(bounds);
    Box box = {bounds.left, bounds.top, bounds.right, bounds.bottom};
    const auto narrow = [&](int by) {
        box.left += by;
        box.right -= by;
    };
    const auto lower = [&](int by) {
        box.top += by;
        box.bottom -= by;
    };
    if (guide.orientation % 2 == 0) {
        const auto side = int(width / phi);
        if (height < side)
            narrow((width - int(height * phi)) / 2);
        else
            lower((height - side) / 2);
    } else {
        const auto side = int(height / phi);
        if (width < side)
            lower((height - int(width * phi)) / 2);
        else
            narrow((width - side) / 2);
    }
    const auto scaled = [&](int place) { return int(place * guide.size / 100); };
    const int wide = scaled(box.right) - scaled(box.left), high = scaled(box.bottom) - scaled(box.top);
    box.left = int(width * guide.offset_x + width / 2 - wide / 2);
    box.top = int(height * guide.offset_y + height / 2 - high / 2);
    box.right = box.left + wide;
    box.bottom = box.top + high;
    return box;
}

// A quarter circle in the square that is cut off next.
void draw_arc(const TurnedLines& lines, uint32_t colour, const Box& box, int state)
{
    constexpr double quarter = std::numbers::pi / 2, step = 0.01;
    const int side = std::min(box.Width(), box.Height());
    struct Arc {
        int x, y;
        double start;
    };
    const Arc arcs[] = {{box.right - side, box.top, -quarter},   {box.right, box.bottom - side, 2 * quarter},
                        {box.left + side, box.bottom, quarter},  {box.left, box.top + side, 0},
                        {box.left + side, box.top, 2 * quarter}, {box.left, box.bottom - side, -quarter},
                        {box.right - side, box.bottom, 0},       {box.right, box.top + side, quarter}};
    const Arc& arc = arcs[state];
    const auto x = [&](double turned) { return arc.x + std::cos(arc.start + turned) * side; };
    const auto y = [&](double turned) { return arc.y - std::sin(arc.start + turned) * side; };
    for (double turned = 0; turned + step < quarter; turned += step)
        lines.Add(colour, x(turned), y(turned), x(turned + step), y(turned + step));
}

void cut_square_off(Box& box, int state)
{
    const auto rest = [](int side) { return int(std::floor(side / phi + 0.5)); };
    const int width = box.Width(), height = box.Height();
    switch (state) {
    case 0:
    case 6:
        box.right = box.left + rest(height);
        break;
    case 1:
    case 5:
        box.bottom = box.top + rest(width);
        break;
    case 2:
    case 4:
        box.left = box.right - rest(height);
        break;
    default:
        box.top = box.bottom - rest(width);
        break;
    }
}

void draw_cut(const TurnedLines& lines, uint32_t colour, const Box& box, int state)
{
    switch (state) {
    case 0:
    case 6:
        lines.Add(colour, box.right, box.top, box.right, box.bottom);
        break;
    case 1:
    case 5:
        lines.Add(colour, box.left, box.bottom, box.right, box.bottom);
        break;
    case 2:
    case 4:
        lines.Add(colour, box.left, box.top, box.left, box.bottom);
        break;
    default:
        lines.Add(colour, box.left, box.top, box.right, box.top);
        break;
    }
}

void draw_squares(const TurnedLines& lines, const GoldenGridParam& guide, Box box)
{
    constexpr int least_width = 6;
    int state = guide.orientation & 7;
    for (int level = 0; level < guide.levels && box.Width() >= least_width; ++level) {
        if (guide.spiral_shown)
            draw_arc(lines, guide.spiral_color, box, state);
        cut_square_off(box, state);
        if (guide.grid_shown)
            draw_cut(lines, guide.grid_color, box, state);
        state = state == 3 ? 0 : state == 7 ? 4 : state + 1;
    }
}

void draw_axis(const TurnedLines& lines, const GoldenGridParam& guide, const Box& box)
{
    const auto [left, top, right, bottom] = box;
    const int width = box.Width(), height = box.Height();
    const auto line = [&](int x0, int y0, int x1, int y1) { lines.Add(guide.axis_color, x0, y0, x1, y1); };
    switch (guide.orientation & 7) {
    case 0:
    case 2:
        line(left, top, right, bottom);
        line(left, bottom, right - height + 1, top);
        line(left + height - 1, bottom, right, top);
        break;
    case 4:
    case 6:
        line(left, bottom, right, top);
        line(left, top, right - height + 1, bottom);
        line(left + height - 1, top, right, bottom);
        break;
    case 1:
    case 3:
        line(right, top, left, bottom);
        line(right, bottom - width + 1, left, top);
        line(right, bottom, left, top + width - 1);
        break;
    default:
        line(left, top, right, bottom);
        line(left, bottom - width + 1, right, top);
        line(left, bottom, right, top + width - 1);
        break;
    }
}

} // namespace

void draw_divine_proportion(const GoldenGridParam& guide, const Rect& bounds, const GuideLineSink& sink)
{
    if (!guide.shown)
        return;
    const Box box = golden_box(guide, bounds);
    const TurnedLines lines(guide.angle, (box.left + box.right) / 2, (box.top + box.bottom) / 2, guide.opacity, sink);
    if (guide.grid_shown) {
        lines.Add(guide.grid_color, box.left, box.top, box.right, box.top);
        lines.Add(guide.grid_color, box.left, box.bottom, box.right, box.bottom);
        lines.Add(guide.grid_color, box.left, box.top, box.left, box.bottom);
        lines.Add(guide.grid_color, box.right, box.top, box.right, box.bottom);
    }
    draw_squares(lines, guide, box);
    if (guide.axis_shown)
        draw_axis(lines, guide, box);
}

void draw_layout_grid(const LayoutGridParam& guide, const Rect& bounds, const GuideLineSink& sink)
{
    if (!guide.shown)
        return;
    const double width = rect_width(bounds), height = rect_height(bounds);
    const double wide = width * guide.horizontal_size / 100, high = height * guide.vertical_size / 100;
    const double centre_x = width * (guide.offset_x + 0.5), centre_y = height * (guide.offset_y + 0.5);
    const double left = centre_x - wide / 2, top = centre_y - high / 2;
    const TurnedLines lines(guide.angle, centre_x, centre_y, guide.opacity, sink);
    for (int i = 0; guide.vertical_shown && guide.vertical_divisions > 0 && i <= guide.vertical_divisions; ++i) {
        const double x = std::trunc(i * (wide / guide.vertical_divisions) + left);
        lines.Add(guide.vertical_color, x, top, x, top + high);
    }
    for (int i = 0; guide.horizontal_shown && guide.horizontal_divisions > 0 && i <= guide.horizontal_divisions; ++i) {
        const double y = std::trunc(i * (high / guide.horizontal_divisions) + top);
        lines.Add(guide.horizontal_color, left, y, left + wide, y);
    }
}
