#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

class FixedAffineMap;

// Which picture position each pixel of a view shows: that of its middle. Positions depend on the window pixel alone,
// never on the piece that is being drawn: so every pixel belongs to exactly one tile, and a part drawn again looks as
// it did.
//
// Positions are 16.16 in 64 bits.
struct ViewScan {
    int64_t x = 0, y = 0;                   // in window pixel (0, 0)
    Fixed across_x = 0x10000, across_y = 0; // to the next column
    Fixed down_x = 0, down_y = 0x10000;     // to the next row
    Fixed zoom = 0x10000;

    ViewScan() = default;
    ViewScan(const FixedAffineMap& window_to_picture, Fixed zoom);

    int64_t X(int h, int v) const { return x + int64_t(h) * across_x + int64_t(v) * down_x; }
    int64_t Y(int h, int v) const { return y + int64_t(h) * across_y + int64_t(v) * down_y; }

    // Neither scaled nor turned: each window pixel shows one of the picture's, and its neighbour the next.
    bool ShowsPixelsAsTheyAre() const
    {
        return across_x == 0x10000 && across_y == 0 && down_x == 0 && down_y == 0x10000;
    }

    // The same view of a picture that lies elsewhere in the document.
    ViewScan From(int origin_h, int origin_v) const;
};

struct ScanSpan {
    int first = 0; // window column
    int count = 0;
};

// The pixels of a window row, from column `left` to before `right`, that show a part of the picture.
ScanSpan clip_scan_span(const ViewScan& scan, int row, int left, int right, const Rect& picture_clip);
