#pragma once

#include "tavolin/document/composition_guides.h"

#include <cstdint>
#include <functional>

struct Rect;

// A line of a composition guide, in pixels of the picture. Opacity is a fraction of 65536.
struct GuideLine {
    double from_x, from_y, to_x, to_y;
    uint32_t colour;
    uint16_t opacity;
};
using GuideLineSink = std::function<void(const GuideLine& line)>;

// Over a picture that lies at `bounds`; nothing while the guide is hidden.
void draw_divine_proportion(const GoldenGridParam& guide, const Rect& bounds, const GuideLineSink& sink);
void draw_layout_grid(const LayoutGridParam& guide, const Rect& bounds, const GuideLineSink& sink);
