#include "tavolin/shapes/coverage_bitmap.h"

#include "tavolin/document/rects.h"
#include "tavolin/shapes/span_compositing.h"

#include <algorithm>
#include <cmath>

namespace
{

// A blur is a chain of small ones whose steps double; the last one counts in part.
struct BlurSteps {
    explicit BlurSteps(double radius)
    {
        if (!(radius > 1))
            return;
        const double steps = std::log2(std::min(radius, 32768.0));
        whole = int(steps);
        part = steps - whole;
        last_distance = 1 << whole;
    }

    int whole = 0;
    double part = 0;
    int last_distance = 1;
};

uint8_t mixed(int value, int blurred, double part)
{
    return uint8_t(value + int(std::floor(part * (blurred - value) + 0.5)));
}

} // namespace

CoverageBitmap::CoverageBitmap(const Rect& area)
    : m_area(area),
      m_width(std::max(rect_width(area), 0)),
      m_height(std::max(rect_height(area), 0)),
      m_values(size_t(m_width) * size_t(m_height))
{
}

std::span<uint8_t> CoverageBitmap::Row(int v)
{
    return {Begin(v - m_area.top), size_t(m_width)};
}

std::span<const uint8_t> CoverageBitmap::Row(int v) const
{
    return {m_values.data() + size_t(v - m_area.top) * size_t(m_width), size_t(m_width)};
}

uint8_t CoverageBitmap::At(int v, int h) const
{
    const bool inside = v >= m_area.top && v < m_area.bottom && h >= m_area.left && h < m_area.right;
    return inside ? Row(v)[size_t(h - m_area.left)] : 0;
}

void CoverageBitmap::Add(int v, int left, std::span<const int32_t> coverage)
{
    accumulate_coverage_mask(65536, Begin(v - m_area.top) + (left - m_area.left), coverage);
}

void CoverageBitmap::Blur(double radius)
{
    const BlurSteps steps(radius);
    for (int i = 0; i < steps.whole; ++i)
        Spread(1 << i, 1);
    if (steps.part > 0)
        Spread(steps.last_distance, steps.part);
}

// Every pixel takes half of itself and a quarter of each of two others, first down the columns, then along the rows.
void CoverageBitmap::Spread(int distance, double part)
{
    std::vector<uint8_t> columns(m_values.size());
    const std::vector<uint8_t> none(size_t(m_width), 0);
    for (int row = 0; row < m_height; ++row) {
        const uint8_t* const above = row >= distance ? Begin(row - distance) : none.data();
        const uint8_t* const here = Begin(row);
        const uint8_t* const below = row + distance < m_height ? Begin(row + distance) : none.data();
        uint8_t* const to = &columns[size_t(row) * size_t(m_width)];
        for (int i = 0; i < m_width; ++i)
            to[i] = uint8_t((above[i] + 2 * here[i] + below[i]) >> 2);
    }
    std::vector<uint8_t> padded(size_t(m_width) + 2 * size_t(distance), 0);
    for (int row = 0; row < m_height; ++row) {
        const uint8_t* const from = &columns[size_t(row) * size_t(m_width)];
        std::copy_n(from, m_width, padded.begin() + distance);
        const uint8_t* const left = padded.data();
        const uint8_t* const right = padded.data() + 2 * distance;
        uint8_t* const to = Begin(row);
        if (part >= 1) {
            for (int i = 0; i < m_width; ++i)
                to[i] = uint8_t((left[i] + 2 * from[i] + right[i]) >> 2);
        } else {
            for (int i = 0; i < m_width; ++i)
                to[i] = mixed(to[i], (left[i] + 2 * from[i] + right[i]) >> 2, part);
        }
    }
}

void CoverageBitmap::BlurAlong(double length, double angle)
{
    const BlurSteps steps(length);
    const double dx = std::cos(angle), dy = -std::sin(angle);
    for (int i = 0; i < steps.whole; ++i)
        SpreadAlong(dx * (1 << i), dy * (1 << i), 1);
    if (steps.part > 0)
        SpreadAlong(dx * steps.last_distance, dy * steps.last_distance, steps.part);
}

// As above, with the pixels at a place beside each and at the one opposite. Such a place lies between four pixels,
// always in the same way.
void CoverageBitmap::SpreadAlong(double dx, double dy, double part)
{
    const int border = int(std::max(std::abs(dx), std::abs(dy))) + 2, stride = m_width + 2 * border;
    std::vector<uint8_t> source(size_t(stride) * size_t(m_height + 2 * border), 0);
    for (int row = 0; row < m_height; ++row)
        std::copy_n(Begin(row), m_width, &source[size_t(row + border) * size_t(stride) + size_t(border)]);

    struct Neighbour {
        ptrdiff_t offset;
        int weight; // all of one place are 256
    };
    Neighbour near[8];
    for (int side = 0; side < 2; ++side) {
        const double x = side ? -dx : dx, y = side ? -dy : dy;
        const int left = int(std::floor(x)), top = int(std::floor(y));
        const int across = int(std::lround((x - left) * 16)), down = int(std::lround((y - top) * 16));
        for (int i = 0; i < 4; ++i)
            near[side * 4 + i] = {ptrdiff_t(top + i / 2) * stride + left + i % 2,
                                  (i / 2 ? down : 16 - down) * (i % 2 ? across : 16 - across)};
    }
    const int share = int(std::lround(part * 256));
    for (int row = 0; row < m_height; ++row) {
        const uint8_t* const from = &source[size_t(row + border) * size_t(stride) + size_t(border)];
        uint8_t* const to = Begin(row);
        for (int i = 0; i < m_width; ++i) {
            int sum = 512 * from[i];
            for (const Neighbour& one : near)
                sum += one.weight * from[i + one.offset];
            to[i] = uint8_t((from[i] * (256 - share) + (sum >> 10) * share + 128) >> 8);
        }
    }
}

BlurMargins blur_extent(double radius)
{
    const int margin = radius > 0 ? int(1.25 * radius) + 1 : 0;
    return {margin, margin};
}

BlurMargins directional_blur_extent(double length, double angle)
{
    if (!(length > 0))
        return {};
    return {int(std::abs(1.25 * length * std::cos(angle))) + 1, int(std::abs(1.25 * length * std::sin(angle))) + 1};
}

int blur_reach(double radius_or_length)
{
    const BlurSteps steps(radius_or_length);
    return steps.last_distance * (steps.part > 0 ? 2 : 1) + 1;
}
