#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

// How much of each pixel of a rectangle a figure covers: 0 nothing, 255 all of it.
class CoverageMap
{
public:
    explicit CoverageMap(const Rect& area)
        : m_area(area), m_values(is_empty_rect(area) ? 0 : size_t(rect_width(area)) * size_t(rect_height(area)))
    {
    }

    const Rect& Area() const { return m_area; }
    std::span<uint8_t> Row(int v) { return {m_values.data() + Place(v), size_t(rect_width(m_area))}; }
    std::span<const uint8_t> Row(int v) const { return {m_values.data() + Place(v), size_t(rect_width(m_area))}; }

private:
    size_t Place(int v) const { return size_t(v - m_area.top) * size_t(rect_width(m_area)); }

    Rect m_area;
    std::vector<uint8_t> m_values;
};
