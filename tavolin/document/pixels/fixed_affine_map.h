#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

// Maps points between two pixel frames: x' = a(x - source_h) + c(y - source_v) + dest_h,
// y' = b(x - source_h) + d(y - source_v) + dest_v.
//
// The matrix is 16.16; the origins have the unit of the points that are mapped. Results round to the nearest
// integer, halves to even; beyond the range of 32 bits they stop at its end.
class FixedAffineMap
{
public:
    void Set(Fixed a, Fixed b, Fixed c, Fixed d, int32_t dest_h, int32_t dest_v, int32_t source_h, int32_t source_v);

    // A null pointer skips that value.
    void Get(Fixed* a, Fixed* b, Fixed* c, Fixed* d, int32_t* dest_h, int32_t* dest_v, int32_t* source_h,
             int32_t* source_v) const;
    void OffsetSourceOrigin(TNxPoint by);

    void MapPoint(TNxPoint& point) const;
    void MapPointTo(const TNxPoint& point, TNxPoint& out) const { MapPoint(out = point); }
    void MapRealPoint(double point[2]) const; // x, y; not rounded
    void MapVector(TNxPoint& vector) const;   // by the matrix alone
    void MapRect(TNxRect& rect) const;        // to the bounding box; one that is inside out stays
    Fixed ScaleFactor() const;

private:
    bool IsDiagonal() const { return m_b == 0 && m_c == 0; }
    bool IsTranslation() const { return IsDiagonal() && m_a == 0x10000 && m_d == 0x10000; }

    Fixed m_a = 0x10000, m_b = 0, m_c = 0, m_d = 0x10000;
    int32_t m_dest_h = 0, m_dest_v = 0;
    int32_t m_source_h = 0, m_source_v = 0;
};

// The point becomes part of the rectangle, edges included.
void extend_rect_by_point(TNxRect& rect, TNxPoint point);
