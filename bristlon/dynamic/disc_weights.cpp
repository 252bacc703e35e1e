#include "bristlon/dynamic/disc_weights.h"

#include "platform/drawing/vectors.h"
#include "riplib/tile.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace bristlon
{

namespace
{

class DiscEdge
{
public:
    explicit DiscEdge(const SoftDisc& disc)
        : m_sharp(disc.outer <= disc.inner),
          m_inner(disc.inner),
          m_band(m_sharp ? 1 : disc.outer - disc.inner),
          m_near(m_inner * m_inner),
          m_far(m_sharp ? std::nextafter(m_near, 0.0f) : disc.outer * disc.outer)
    {
    }

    float WeightAt(float square) const
    {
        const float outward = (std::sqrt(square) - m_inner) / m_band;
        const float soft = 1 - (3 - 2 * outward) * outward * outward;
        const float within = square < m_near ? 1 : soft;
        return square > m_far ? 0 : within;
    }

private:
    const bool m_sharp; // nothing lies on the edge
    const float m_inner, m_band, m_near, m_far;
};

struct Columns {
    int first, count; // whole vectors
};

// The part of a row that a line may reach.
inline Columns reached_columns(const DiscLine& line, float dy, int left, int columns)
{
    constexpr float flat = 0.01f;
    if (std::abs(line.along_y) < flat)
        return {0, columns};
    const float middle = line.disc.x - float(left) + dy * line.along_x / line.along_y;
    const float aside = line.disc.outer / std::abs(line.along_y) + 1, end = float(columns);
    const int first = int(std::clamp(middle - aside, 0.0f, end)) / weights_at_once * weights_at_once;
    const int count = int(std::clamp(middle + aside, 0.0f, end)) - first + weights_at_once - 1;
    return {first, count / weights_at_once * weights_at_once};
}

} // namespace

[[FOR_WIDE_VECTORS]] void disc_weights(const SoftDisc& disc, int left, float place, float y, int count, float* weights)
{
    const DiscEdge edge(disc);
    const float x = disc.x, down = (y - disc.y) * (y - disc.y);
    const int padded = (count + weights_at_once - 1) / weights_at_once * weights_at_once;
    for (int i = 0; i < padded; ++i) {
        const float dx = float(left + i) + place - x;
        weights[i] = edge.WeightAt(dx * dx + down);
    }
}

[[FOR_WIDE_VECTORS]] void add_disc(const SoftDisc& disc, float times, const CellWindow& window)
{
    const DiscEdge edge(disc);
    const float x = disc.x;
    const int left = window.left, columns = window.columns / weights_at_once * weights_at_once;
    uint32_t* row = window.cells;
    for (int v = window.top; v < window.top + window.rows; ++v, row += tile_size) {
        const float down = (float(v) - disc.y) * (float(v) - disc.y);
        for (int i = 0; i < columns; ++i) {
            const float dx = float(left + i) - x;
            row[i] = std::bit_cast<uint32_t>(std::bit_cast<float>(row[i]) + times * edge.WeightAt(dx * dx + down));
        }
    }
}

[[FOR_WIDE_VECTORS]] void add_line(const DiscLine& line, float times, float times_at_end, const CellWindow& window)
{
    const DiscEdge edge(line.disc);
    const float x = line.disc.x, along_x = line.along_x, along_y = line.along_y, length = line.length;
    const float spacing = line.spacing, outer = line.disc.outer;
    const int left = window.left, columns = window.columns / weights_at_once * weights_at_once;
    uint32_t* row = window.cells;
    for (int v = window.top; v < window.top + window.rows; ++v, row += tile_size) {
        const float dy = float(v) - line.disc.y;
        const auto [first, count] = reached_columns(line, dy, left, columns);
        uint32_t* const cells = row + first;
        for (int i = 0; i < count; ++i) {
            const float dx = float(left + first + i) - x;
            const float along = dx * along_x + dy * along_y, across = dx * along_y - dy * along_x;
            const float room = outer * outer - across * across, half = std::sqrt(std::abs(room));
            const float start = along - half, end = along + half;
            const float from = start < 0 ? 0 : start, to = length < end ? length : end;
            constexpr int samples = 4;
            const float step = (to - from) / samples;
            float sum = 0;
            for (int k = 0; k < samples; ++k) {
                const float before = from + (float(k) + 0.5f) * step - along;
                sum += edge.WeightAt(before * before + across * across);
            }
            const float weight = sum / samples, laid = (to - from) / spacing, way = (from + to) / 2 / length;
            const float more = (times + (times_at_end - times) * way) * weight * laid;
            const bool is_reached = (room > 0) & (from < to);
            cells[i] = std::bit_cast<uint32_t>(std::bit_cast<float>(cells[i]) + (is_reached ? more : 0));
        }
    }
}

[[FOR_WIDE_VECTORS]] bool are_all(const CellWindow& window, uint32_t value)
{
    const int columns = window.columns / weights_at_once * weights_at_once;
    const uint32_t* row = window.cells;
    uint32_t different = 0;
    for (int v = 0; v < window.rows; ++v, row += tile_size)
        for (int i = 0; i < columns; ++i)
            different |= row[i] ^ value;
    return different == 0;
}

} // namespace bristlon
