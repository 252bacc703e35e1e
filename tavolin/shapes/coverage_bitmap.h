#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <vector>

// How much of each pixel is covered, 0 to 255, with the blurs of soft letters and shadows. Radii and lengths are in
// pixels, angles in radians against the clock.
class CoverageBitmap
{
public:
    explicit CoverageBitmap(const Rect& area); // nothing is covered

    const Rect& Area() const { return m_area; }
    std::span<uint8_t> Row(int v); // v and h count as the sides of the area do
    std::span<const uint8_t> Row(int v) const;
    uint8_t At(int v, int h) const; // 0 outside

    void Add(int v, int left, std::span<const int32_t> coverage); // 65536 for all of a pixel

    void Blur(double radius);
    void BlurAlong(double length, double angle);

private:
    void Spread(int distance, double part);
    void SpreadAlong(double dx, double dy, double part);
    uint8_t* Begin(int row) { return m_values.data() + size_t(row) * size_t(m_width); }

    const Rect m_area;
    const int m_width, m_height;
    std::vector<uint8_t> m_values;
};

// How far soft edges reach, in both directions.
struct BlurMargins {
    int h = 0, v = 0;
};
BlurMargins blur_extent(double radius);
BlurMargins directional_blur_extent(double length, double angle);

// From how far away pixels still count in a blurred one.
int blur_reach(double radius_or_length);
