#pragma once

#include "nxcore/geometry/rect.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace bristlon
{

// A thin line from where an element of a brush was to where it is now. It is one pixel wide, measured across, and its
// ends are weighed so that the lines of one element follow each other without a dark joint.
struct SegmentLine {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool RunsAcross() const { return std::abs(y1 - y0) < std::abs(x1 - x0); } // more than up or down
    SegmentLine Moved(int32_t h, int32_t v) const
    {
        return {x0 + float(h), y0 + float(v), x1 + float(h), y1 + float(v)};
    }
};

// What a line lays down at one place: a colour or a depth, and how much of it (16.16).
struct SegmentShade {
    uint32_t value = 0;
    int32_t opacity = 0;
};

// A line cut into the rows, or columns, that it crosses; positions are 16.16 pixels.
class SegmentScan
{
public:
    explicit SegmentScan(const SegmentLine& line);

    // All pixels that the line can touch; empty for a line without length, or out of every picture's reach.
    TNxRect Bounds() const;

    // Calls `visit(h, v, coverage)` with a coverage of 1 to 256 for the pixels in the window, and before each row or
    // column `shade(t)`, t from 0 to 65536 along the line; where that gives no opacity, nothing is visited.
    template <class Shade, class Visit>
    void Walk(const TNxRect& window, const Shade& shade, const Visit& visit) const
    {
        if (m_across)
            WalkRows(
                window.left, window.right, window.top, window.bottom, shade,
                [&](int row, int place, int coverage, const SegmentShade& here) { visit(row, place, coverage, here); });
        else
            WalkRows(
                window.top, window.bottom, window.left, window.right, shade,
                [&](int row, int place, int coverage, const SegmentShade& here) { visit(place, row, coverage, here); });
    }

private:
    static constexpr int whole = 256;

    template <class Shade, class Visit>
    void WalkRows(int first_row, int end_row, int first_place, int end_place, const Shade& shade,
                  const Visit& visit) const
    {
        const int end = std::min(m_end_row, end_row);
        for (int row = std::max(m_first_row, first_row); row < end; ++row) {
            const double way = row + 0.5 - m_low; // to its middle: no seam where rows turn into columns
            const SegmentShade here = shade(TAt(way));
            if (here.opacity <= 0)
                continue;
            const int64_t middle = int64_t((m_place + way * m_slope) * 65536);
            const int64_t left = middle - m_half_width, right = middle + m_half_width;
            const int first = int(left >> 16), last = int((right + 0xFFFF) >> 16) - 1;
            const int stop = std::min(last + 1, end_place);
            for (int place = std::max(first, first_place); place < stop; ++place) {
                int coverage = whole - 1;
                if (first == last)
                    coverage = whole;
                else if (place == first)
                    coverage = int(((int64_t(first) + 1) * 65536 - left) >> 9) * 2;
                else if (place == last)
                    coverage = int((right - int64_t(last) * 65536) >> 9) * 2;
                if (here.opacity <= 65536)
                    coverage = int(int64_t(coverage) * here.opacity >> 16);
                coverage = AtEnds(row, coverage);
                if (coverage > 0)
                    visit(row, place, coverage, here);
            }
        }
    }

    int32_t TAt(double way) const
    {
        const double t = std::clamp(way * m_inverse_length, 0.0, 1.0);
        return int32_t((m_forward ? t : 1 - t) * 65536 + 0.5);
    }

    // The line covers only a part of its first and last row. The line before has covered what lies behind the start:
    // what is laid here brings the coverage from there to the full one.
    int AtEnds(int row, int coverage) const
    {
        if (row != m_first_row && row != m_end_row - 1)
            return coverage;
        const int low = row == m_first_row ? m_low_part : 0, high = row == m_end_row - 1 ? m_high_part : whole;
        const int before = m_forward ? low : whole - high, until = m_forward ? high : whole - low;
        const int rest = whole * whole - coverage * before;
        return rest > 0 ? coverage * (until - before) * whole / rest : 0;
    }

    bool m_across = false; // rows are columns of the picture
    bool m_forward = true; // from the low end to the high one
    int m_first_row = 0, m_end_row = 0;
    int m_low_part = 0;      // of the first row, before the line
    int m_high_part = whole; // of the last row, up to the line's end
    double m_low = 0, m_inverse_length = 0;
    double m_place = 0, m_slope = 0;
    int32_t m_half_width = 0x8000;
};

} // namespace bristlon
