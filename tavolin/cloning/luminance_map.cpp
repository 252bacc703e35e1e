#include "tavolin/cloning/luminance_map.h"

#include "tavolin/base/toolbox/progress.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

// Half the width of each row of a disc, the middle one last.
std::vector<int> half_widths(int radius)
{
    std::vector<int> widths;
    for (int row = 0; row < radius; ++row)
        widths.push_back(int(std::sqrt(double(row) * (2.0 * radius - row))));
    widths.push_back(radius);
    return widths;
}

} // namespace

bool LuminanceMap::Smooth(int radius)
{
    constexpr int passes = 4, rows_a_step = 64;
    radius = std::clamp(radius, 0, std::max(m_height, m_width));
    if (radius == 0)
        return true;
    const std::vector<int> widths = half_widths(radius);
    int64_t disc = 2 * radius + 1;
    for (int row = 0; row < radius; ++row)
        disc += 2 * (2 * widths[size_t(row)] + 1);

    // Sums from the left, so that a row of the disc is one difference. Beyond the edges everything is like the edge.
    const int padded = m_width + 2 * radius + 1;
    std::vector<uint32_t> sums(size_t(m_height) * size_t(padded));
    for (int pass = 0; pass < passes; ++pass) {
#pragma omp parallel for
        for (int v = 0; v < m_height; ++v) {
            const uint8_t* const values = Row(v);
            uint32_t* const sum = &sums[size_t(v) * size_t(padded)];
            for (int i = 1; i < padded; ++i)
                sum[i] = sum[i - 1] + values[std::clamp(i - 1 - radius, 0, m_width - 1)];
        }
        for (int top = 0; top < m_height; top += rows_a_step) {
#pragma omp parallel for
            for (int v = top; v < std::min(top + rows_a_step, m_height); ++v) {
                uint8_t* const values = Row(v);
                for (int h = 0; h < m_width; ++h) {
                    int64_t total = disc / 2;
                    for (int row = -radius; row <= radius; ++row) {
                        const int half = widths[size_t(radius - std::abs(row))];
                        const uint32_t* const sum =
                            &sums[size_t(std::clamp(v + row, 0, m_height - 1)) * size_t(padded)] + h + radius;
                        total += sum[half + 1] - sum[-half];
                    }
                    values[h] = uint8_t(total / disc);
                }
            }
            if (progress_update((float(pass) + float(top) / float(m_height)) / passes, true))
                return false;
        }
    }
    return true;
}

bool LuminanceMap::Slope::IsSteeperThan(int threshold) const
{
    return std::abs(across) + std::abs(up) >= std::max(threshold, 1);
}

LuminanceMap::Slope LuminanceMap::SlopeAt(double h, double v, int distance) const
{
    const int column = std::clamp(int(h), 0, m_width - 1), row = std::clamp(int(v), 0, m_height - 1);
    const int here = Row(row)[column];
    Slope slope;
    slope.across = Row(row)[std::min(column + distance, m_width - 1)] - here;
    slope.up = row >= distance ? Row(row - distance)[column] - here : 0;
    return slope;
}
