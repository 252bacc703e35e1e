#pragma once

#include "tests/bristlon/small_host.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Brushes and strokes that several tests paint with, on white paper.

inline constexpr uint32_t paper = 0xFFFFFF;

inline BrushVariant brush_of(DabType type, float radius)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = type;
    brush.radius = radius;
    brush.feature_size = 2;
    brush.spread = float(M_PI) / 4;
    return brush;
}

inline std::vector<BrushSavePnt> line(double from_x, double from_y, double to_x, double to_y, double step)
{
    const int parts = int(std::hypot(to_x - from_x, to_y - from_y) / step);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= parts; ++i)
        points.push_back(
            SmallHost::At(std::lerp(from_x, to_x, double(i) / parts), std::lerp(from_y, to_y, double(i) / parts)));
    return points;
}

inline int painted_pixels(SmallHost& host)
{
    const std::vector<uint32_t> pixels = host.Pixels();
    return int(std::ranges::count_if(pixels, [](uint32_t pixel) { return pixel != paper; }));
}
