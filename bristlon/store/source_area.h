#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

namespace bristlon
{

// Pixels that a dab lays down instead of one colour: the well's, or the clone source's.
struct SourceArea {
    uint32_t* pixels = nullptr; // of the area's corner
    int stride = 0;             // in pixels
    Rect area = {};             // in the picture that is painted on

    uint32_t* At(int v, int h) const { return pixels + ptrdiff_t(v - area.top) * stride + (h - area.left); }
};

extern SourceArea color_source;
extern SourceArea depth_source;

// Paper that was filtered for one dab.
struct GrainArea {
    const uint8_t* grain = nullptr; // null: the paper itself
    int stride = 0;
    Rect area = {};

    const uint8_t* At(int v, int h) const { return grain + ptrdiff_t(v - area.top) * stride + (h - area.left); }
};
extern GrainArea filtered_paper;

} // namespace bristlon
