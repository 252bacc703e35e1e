#include "tavolin/shapes/segment_drawer.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>

SegmentDrawer::SegmentDrawer(uint32_t* pixels, const Rect& bounds) : pixels_(pixels), bounds_(bounds)
{
    Begin();
}

void SegmentDrawer::Begin()
{
    converter_.BeginScan(FillRule::NonZero, rect_width(bounds_), rect_height(bounds_));
}

void SegmentDrawer::Add(double x0, double y0, double x1, double y1, double width)
{
    const auto middle = [](double place, int start) { return place - start + 0.5; };
    x0 = middle(x0, bounds_.left);
    x1 = middle(x1, bounds_.left);
    y0 = middle(y0, bounds_.top);
    y1 = middle(y1, bounds_.top);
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
        const auto& from = corners[i];
        const auto& to = corners[(i + 1) % 4];
        converter_.AddEdge(place(from[0]), place(from[1]), place(to[0]), place(to[1]));
    }
}

void SegmentDrawer::Draw(uint32_t colour, uint16_t opacity)
{
    const int width = rect_width(bounds_);
    converter_.RenderSpans([&](int row, int left, std::span<const int32_t> coverage) {
        uint32_t* const pixels = pixels_ + ptrdiff_t(row) * width + left;
        for (size_t i = 0; i < coverage.size(); ++i)
            if (coverage[i] > 0)
                pixels[i] = blend_pixels(pixels[i], colour,
                                         uint16_t(int64_t(std::min(coverage[i], 0xFFFF)) * opacity / 0xFFFF));
    });
    Begin();
}
