#pragma once

#include "platform/windows/handles.h"

#include <span>
#include <vector>

bool is_empty(const RECT& rect);
RECT intersection(const RECT& a, const RECT& b); // all zero when no pixel is shared
RECT bounding_box(const RECT& a, const RECT& b); // an empty rectangle doesn't count
RECT moved(const RECT& rect, int32_t dx, int32_t dy);
bool contains(const RECT& rect, POINT point);

// A set of pixels, kept as rectangles in bands: all rectangles of a band share top and bottom, bands run
// downwards, rectangles within a band to the right. Equal sets have equal rectangles.
class NativeRegion
{
public:
    NativeRegion() = default;
    explicit NativeRegion(const RECT& rect);

    bool Empty() const { return m_rects.empty(); }
    RECT Bounds() const;
    std::span<const RECT> Rects() const { return m_rects; }
    bool Contains(POINT point) const;
    bool Touches(const RECT& rect) const;

    void Offset(int32_t dx, int32_t dy);
    void Unite(const NativeRegion& other);
    void Intersect(const NativeRegion& other);
    void Subtract(const NativeRegion& other);
    void ExclusiveOr(const NativeRegion& other);

    friend bool operator==(const NativeRegion& a, const NativeRegion& b);

private:
    template <class Keep>
    void Combine(const NativeRegion& other, Keep keep);

    std::vector<RECT> m_rects;
};
