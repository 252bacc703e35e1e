#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/quickdraw.h"

#include <cstddef>
#include <vector>

struct canvas;

// An outline as bits of a window: one bit a pixel, the leftmost in the top bit of a byte.
class OutlineBits
{
public:
    explicit OutlineBits(const Rect& area);

    void Line(Point from, Point to);    // parts outside are left out
    void Add(const OutlineBits& other); // of the same area
    // Around the bits in 32 columns from `left`, a multiple of 32 into the area; columns go by eights.
    Rect BoundsInCell(int left, int top, int bottom);
    PixMap Map();
    const Rect& Area() const { return area_; }
    uint8_t* Row(int v) { return &bits_[std::size_t(v - area_.top) * row_bytes_]; }

private:
    void Set(int h, int v);

    Rect area_;
    int row_bytes_;
    std::vector<uint8_t> bits_;
};
