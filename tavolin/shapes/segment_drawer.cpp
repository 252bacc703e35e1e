#include "tavolin/shapes/segment_drawer.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>

bool cut_segment(PlanePoint& a, PlanePoint& b, const Rect& to)
{
    const PlanePoint start = a, way = b - a;
    double first = 0, last = 1; // of the way
    const auto keep = [&](double from, double along, double low, double high) {
        if (along == 0)
            return from >= low && from <= high;
        const auto [in, out] = std::minmax({(low - from) / along, (high - from) / along});
        first = std::max(first, in);
        last = std::min(last, out);
        return first <= last;
    };
    if (!keep(start.x, way.x, to.left, to.right) || !keep(start.y, way.y, to.top, to.bottom))
        return false;
    if (first > 0)
        a = {start.x + way.x * first, start.y + way.y * first};
    if (last < 1)
        b = {start.x + way.x * last, start.y + way.y * last};
    return true;
}

SegmentDrawer::SegmentDrawer(uint32_t* pixels, const Rect& bounds) : m_pixels(pixels), m_bounds(bounds)
{
    Begin();
}

void SegmentDrawer::Begin()
{
    m_converter.BeginScan(FillRule::NonZero, rect_width(m_bounds), rect_height(m_bounds));
}

void SegmentDrawer::Add(double x0, double y0, double x1, double y1, double width)
{
    // Ends of lines in an enlarged view may lie farther away than the converter's numbers reach.
    constexpr int reach = 8000;
    PlanePoint from = {x0, y0}, to = {x1, y1};
    if (!cut_segment(from, to, widened_rect(m_bounds, reach)))
        return;
    const auto middle = [](double place, int start) { return place - start + 0.5; };
    x0 = middle(from.x, m_bounds.left);
    x1 = middle(to.x, m_bounds.left);
    y0 = middle(from.y, m_bounds.top);
    y1 = middle(to.y, m_bounds.top);
    if (x0 == x1 && y0 == y1) {
        x0 -= width / 2;
        x1 += width / 2;
    }
    const double length = std::hypot(x1 - x0, y1 - y0);
    if (!(width > 0) || !(length > 0))
        return;
    const double across_x = (y0 - y1) / length * width / 2, across_y = (x1 - x0) / length * width / 2;
    const double corners[4][2] = {{x0 - across_x, y0 - across_y},
                                  {x1 - across_x, y1 - across_y},
                                  {x1 + across_x, y1 + across_y},
                                  {x0 + across_x, y0 + across_y}};
    // So fine that a float holds them exactly: parts of a picture that are drawn one by one join.
    const auto place = [](double value) { return float(std::round(value * 1024) / 1024); };
    for (int i = 0; i < 4; ++i) {
        const auto& corner = corners[i];
        const auto& next = corners[(i + 1) % 4];
        m_converter.AddEdge(place(corner[0]), place(corner[1]), place(next[0]), place(next[1]));
    }
}

void SegmentDrawer::Draw(uint32_t colour, uint16_t opacity)
{
    const int width = rect_width(m_bounds);
    m_converter.RenderSpans([&](int row, int left, std::span<const int32_t> coverage) {
        uint32_t* const pixels = m_pixels + ptrdiff_t(row) * width + left;
        for (size_t i = 0; i < coverage.size(); ++i)
            if (coverage[i] > 0)
                pixels[i] = blend_pixels(pixels[i], colour,
                                         uint16_t(int64_t(std::min(coverage[i], 0xFFFF)) * opacity / 0xFFFF));
    });
    Begin();
}
