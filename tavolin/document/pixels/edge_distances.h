#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/pixels/box_blur.h"

#include <memory>
#include <span>

// How far the middle of each pixel lies from the edge of what is covered: in pixels, below 0 inside. A pixel is inside
// from half covered on; beyond the area everything goes on as it is. Without an edge, all is infinitely far away.
class EdgeDistances
{
public:
    explicit EdgeDistances(const ByteArea& coverage); // 255: the whole pixel

    const Rect& Area() const { return m_area; }
    std::span<float> Row(int v); // v counts as the sides of the area do
    std::span<const float> Row(int v) const;

private:
    const Rect m_area;
    const size_t m_width, m_height;
    std::unique_ptr<float[]> m_values;
};
