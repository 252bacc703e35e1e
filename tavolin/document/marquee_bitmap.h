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
    const Rect& Area() const { return m_area; }
    uint8_t* Row(int v) { return &m_bits[std::size_t(v - m_area.top) * m_row_bytes]; }

private:
    void Set(int h, int v);

    Rect m_area;
    int m_row_bytes;
    std::vector<uint8_t> m_bits;
};
