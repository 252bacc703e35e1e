#include "tavolin/shapes/polygon_coverage.h"

#include "tavolin/document/frisket.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

// Every pixel has four rows of four samples. Places below count in quarters of pixels.

namespace
{

constexpr double quarters = 4.0 / 65536; // of a 16.16 value

struct Edge {
    int first_row, end_row;
    double top, x_at_top, slope;
    int direction;

    int SampleAt(int row) const { return int(std::ceil(x_at_top + (row - top) * slope)); }
};

struct Crossing {
    int sample, direction;
};

class PolygonScan
{
public:
    PolygonScan(const Rect& area, bool winding) : m_area(area), m_winding(winding) {}

    void AddEdges(const frisket& path)
    {
        for (size_t i = 1; i < path.points.size(); ++i)
            AddEdge(path.points[i - 1], path.points[i]);
        for (const frisket& hole : list_members<frisket>(path.children))
            AddEdges(hole);
    }

    void AddEdges(std::span<const TNxPoint> polygon)
    {
        for (size_t i = 0; i < polygon.size(); ++i)
            AddEdge(polygon[i], polygon[(i + 1) % polygon.size()]);
    }

    void Run(const TakeCoverage& take)
    {
        if (m_edges.empty())
            return;
        std::ranges::sort(m_edges, {}, &Edge::first_row);
        // Small outlines in large areas only care for the columns that they reach.
        const int left = m_area.left, right = m_area.right;
        m_left = std::clamp(int(std::floor(m_leftmost / 4)), left, right);
        m_samples.assign(size_t(std::clamp(int(std::floor(m_rightmost / 4)) + 2, m_left, right) - m_left), 0);
        m_steps.assign(m_samples.size() + 1, 0);
        const int end = std::ranges::max(m_edges, {}, &Edge::end_row).end_row;
        for (int row = m_edges.front().first_row; row < end; ++row) {
            AddRow(row);
            if ((row & 3) == 3 || row == end - 1)
                HandOut(row >> 2, take); // rows above the picture are below 0
        }
    }

private:
    void AddEdge(TNxPoint from, TNxPoint to)
    {
        const int direction = from.y < to.y ? 1 : -1;
        if (direction < 0)
            std::swap(from, to);
        m_leftmost = std::min(m_leftmost, std::min(from.x, to.x) * quarters);
        m_rightmost = std::max(m_rightmost, std::max(from.x, to.x) * quarters);
        constexpr double half = 0.5; // samples stand in the middle of their quarters
        const double top = from.y * quarters - half, bottom = to.y * quarters - half;
        const int first = std::max(int(std::ceil(top)), m_area.top * 4);
        const int end = std::min(int(std::ceil(bottom)), m_area.bottom * 4);
        if (first < end)
            m_edges.push_back({first, end, top, from.x * quarters - half,
                               (double(to.x) - from.x) / (double(to.y) - from.y), direction});
    }

    void AddRow(int row)
    {
        for (; m_next < m_edges.size() && m_edges[m_next].first_row <= row; ++m_next)
            m_active.push_back(&m_edges[m_next]);
        std::erase_if(m_active, [row](const Edge* edge) { return edge->end_row <= row; });
        m_crossings.clear();
        for (const Edge* edge : m_active)
            m_crossings.push_back({edge->SampleAt(row), edge->direction});
        std::ranges::sort(m_crossings, {}, &Crossing::sample);
        int depth = 0;
        for (size_t i = 0; i + 1 < m_crossings.size(); ++i) {
            depth = m_winding ? depth + m_crossings[i].direction : !depth;
            if (depth)
                AddSpan(m_crossings[i].sample, m_crossings[i + 1].sample);
        }
    }

    // What lies between the first and the last pixel is kept as steps.
    void AddSpan(int from, int to)
    {
        from = std::clamp(from - m_left * 4, 0, int(m_samples.size()) * 4);
        to = std::clamp(to - m_left * 4, 0, int(m_samples.size()) * 4);
        if (from >= to)
            return;
        const size_t first = size_t(from / 4), last = size_t(to / 4);
        if (first == last) {
            m_samples[first] = uint16_t(m_samples[first] + to - from);
            return;
        }
        m_samples[first] = uint16_t(m_samples[first] + 4 - from % 4);
        if (to % 4)
            m_samples[last] = uint16_t(m_samples[last] + to % 4);
        m_steps[first + 1] += 4;
        m_steps[last] -= 4;
    }

    void HandOut(int row, const TakeCoverage& take)
    {
        int level = 0;
        for (size_t i = 0; i < m_samples.size(); ++i) {
            level += m_steps[i];
            m_samples[i] = uint16_t(m_samples[i] + level);
        }
        const auto is_covered = [](uint16_t samples) { return samples != 0; };
        const auto first = std::ranges::find_if(m_samples, is_covered);
        if (first != m_samples.end()) {
            const auto end = std::find_if(m_samples.rbegin(), m_samples.rend(), is_covered).base();
            take(row, m_left + int(first - m_samples.begin()), {first, end});
        }
        std::ranges::fill(m_samples, uint16_t(0));
        std::ranges::fill(m_steps, 0);
    }

    const Rect m_area;
    const bool m_winding; // else every second crossing ends a span
    std::vector<Edge> m_edges;
    double m_leftmost = std::numeric_limits<double>::max(), m_rightmost = std::numeric_limits<double>::lowest();
    int m_left = 0;    // the column of the first sample
    size_t m_next = 0; // that has not begun
    std::vector<const Edge*> m_active;
    std::vector<Crossing> m_crossings;
    std::vector<uint16_t> m_samples;
    std::vector<int> m_steps;
};

} // namespace

void cover_pixels(const frisket& path, const Rect& area, const TakeCoverage& take)
{
    if (is_empty_rect(area))
        return;
    PolygonScan scan(area, path.flags & frisket_flag::winding);
    scan.AddEdges(path);
    scan.Run(take);
}

void cover_pixels(std::span<const TNxPoint> polygon, const Rect& area, const TakeCoverage& take)
{
    if (is_empty_rect(area))
        return;
    PolygonScan scan(area, false);
    scan.AddEdges(polygon);
    scan.Run(take);
}

Rect pixels_around(const TNxRect& bounds)
{
    const auto pixel = [](int32_t value, int32_t rounding) { return to_short((int64_t(value) + rounding) >> 16); };
    return {pixel(bounds.top, 0), pixel(bounds.left, 0), pixel(bounds.bottom, 0xFFFF), pixel(bounds.right, 0xFFFF)};
}
