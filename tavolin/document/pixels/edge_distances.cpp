#include "tavolin/document/pixels/edge_distances.h"

#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

// The edge is known where it runs between the middles of two neighbours. Of all such places the nearest one counts: in
// each column it is found between the pixels of the column, and then among the columns; in the same way along the rows.

namespace
{

constexpr float nowhere = std::numeric_limits<float>::infinity();
constexpr size_t columns_at_once = 16; // as many numbers as lie together in memory

bool is_inside(uint8_t covered)
{
    return covered >= 128;
}

// Of four neighbours the middle two lie on different sides of the edge: how far it is from the second one. It runs
// through no more than these as a rule. What they cover together tells its place exactly then.
float edge_between(uint8_t before, uint8_t here, uint8_t next, uint8_t behind)
{
    const float both = float(here + next) / 255;
    if (before == 255 && behind == 0)
        return both - 0.5f;
    if (before == 0 && behind == 255)
        return 1.5f - both;
    return (here - 127.5f) / float(here - next);
}

// Along a line of pixels. The distances are squared.
void find_nearest_edges(std::span<const uint8_t> covered, std::span<float> squares)
{
    const size_t count = covered.size();
    float distance = nowhere;
    for (size_t i = 0; i < count; ++i) {
        squares[i] = distance;
        if (i + 1 == count || is_inside(covered[i]) == is_inside(covered[i + 1])) {
            distance += 1;
            continue;
        }
        const float place =
            edge_between(covered[i > 0 ? i - 1 : 0], covered[i], covered[i + 1], covered[std::min(i + 2, count - 1)]);
        distance = 1 - place;
        float back = place;
        for (size_t k = i + 1; k-- > 0 && back < squares[k]; ++back)
            squares[k] = back;
    }
    for (float& square : squares)
        square *= square;
}

// Every number lifts a parabola whose lowest place is its own. What is left is the lowest of them everywhere.
class LowestParabolas
{
public:
    void Put(std::span<float> squares)
    {
        m_parabolas.clear();
        for (size_t i = 0; i < squares.size(); ++i)
            if (squares[i] != nowhere)
                Add({float(i), squares[i], 0});
        if (m_parabolas.empty())
            return;
        size_t i = 0;
        for (size_t k = 0; k < m_parabolas.size(); ++k) {
            const Parabola parabola = m_parabolas[k];
            const size_t end =
                k + 1 < m_parabolas.size() ? EndBefore(m_parabolas[k + 1].start, squares.size()) : squares.size();
            for (; i < end; ++i) {
                const float away = float(i) - parabola.place;
                squares[i] = away * away + parabola.height;
            }
        }
    }

private:
    struct Parabola {
        float place, height;
        float start; // from where on it is the lowest
    };

    static size_t EndBefore(float start, size_t count)
    {
        return size_t(std::clamp(std::ceil(start), 0.0f, float(count)));
    }

    void Add(Parabola added)
    {
        added.start = -nowhere;
        while (!m_parabolas.empty()) {
            const Parabola& last = m_parabolas.back();
            added.start =
                (last.place + added.place) / 2 + (added.height - last.height) / (2 * (added.place - last.place));
            if (added.start > last.start)
                break;
            m_parabolas.pop_back();
            added.start = -nowhere;
        }
        m_parabolas.push_back(added);
    }

    std::vector<Parabola> m_parabolas;
};

// Columns of a table, a few at a time: what lies together is read and written together.
template <class Use>
void for_each_columns(size_t width, const Use& use) // use(size_t first, size_t count)
{
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (size_t first = 0; first < width; first += columns_at_once)
        errors.Try([&] { use(first, std::min(columns_at_once, width - first)); });
    errors.Rethrow();
}

template <class Value>
void read_columns(const Value* from, size_t width, size_t count, std::vector<Value>& lines)
{
    const size_t height = lines.size() / columns_at_once;
    for (size_t v = 0; v < height; ++v, from += width)
        for (size_t i = 0; i < count; ++i)
            lines[i * height + v] = from[i];
}

} // namespace

EdgeDistances::EdgeDistances(const ByteArea& coverage)
    : m_area(coverage.bounds),
      m_width(size_t(std::max(rect_width(m_area), 0))),
      m_height(size_t(std::max(rect_height(m_area), 0))),
      m_values(std::make_unique_for_overwrite<float[]>(m_width * m_height))
{
    const size_t width = m_width, height = m_height;
    for_each_columns(width, [&](size_t first, size_t count) {
        std::vector<uint8_t> covered(height * columns_at_once);
        std::vector<float> squares(height * columns_at_once);
        read_columns(coverage.values.get() + first, width, count, covered);
        for (size_t i = 0; i < count; ++i)
            find_nearest_edges({&covered[i * height], height}, {&squares[i * height], height});
        for (size_t v = 0; v < height; ++v)
            for (size_t i = 0; i < count; ++i)
                m_values[v * width + first + i] = squares[i * height + v];
    });
    const auto along_rows = std::make_unique_for_overwrite<float[]>(width * height);
    const RowBands rows(m_area);
    rows.ForEach([&](size_t, int top, int bottom) {
        LowestParabolas lowest;
        for (int v = top; v < bottom; ++v) {
            const size_t start = size_t(v - m_area.top) * width;
            lowest.Put(Row(v));
            find_nearest_edges({&coverage.values[start], width}, {&along_rows[start], width});
        }
    });
    for_each_columns(width, [&](size_t first, size_t count) {
        LowestParabolas lowest;
        std::vector<float> squares(height * columns_at_once);
        read_columns(&along_rows[first], width, count, squares);
        for (size_t i = 0; i < count; ++i)
            lowest.Put({&squares[i * height], height});
        for (size_t v = 0; v < height; ++v)
            for (size_t i = 0; i < count; ++i) {
                float& value = m_values[v * width + first + i];
                value = std::min(value, squares[i * height + v]);
            }
    });
    rows.ForEach([&](size_t, int top, int bottom) {
        for (size_t i = size_t(top - m_area.top) * width; i < size_t(bottom - m_area.top) * width; ++i)
            m_values[i] = std::sqrt(m_values[i]) * (is_inside(coverage.values[i]) ? -1 : 1);
    });
}

std::span<float> EdgeDistances::Row(int v)
{
    return {&m_values[size_t(v - m_area.top) * m_width], m_width};
}

std::span<const float> EdgeDistances::Row(int v) const
{
    return {&m_values[size_t(v - m_area.top) * m_width], m_width};
}
