#pragma once

#include "platform/toolbox/types.h"
#include "riplib/tile.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// Some rows of an area after the others: as many at a time as have about so many pixels.
class RowBand
{
public:
    static constexpr int64_t all = INT64_MAX;

    RowBand(const Rect& area, int64_t pixels)
        : top(area.top),
          bottom(area.top),
          m_end(area.bottom),
          m_rows(std::clamp<int64_t>(pixels / std::max(area.right - area.left, 1), least_rows,
                                     std::max(area.bottom - area.top, least_rows)))
    {
    }

    // Goes to the next ones, first to the first; false when there are none left.
    bool Next()
    {
        top = bottom;
        bottom = int(std::min<int64_t>(bottom + m_rows, m_end));
        return top < bottom;
    }

    int top, bottom;

private:
    static constexpr int least_rows = 16;

    const int m_end;
    const int64_t m_rows;
};

// Which parts of an area's rows matter. Each row is cut into blocks, which lie at the same places in every area.
class RowBlocks
{
public:
    static constexpr int length = 64; // pixels

    RowBlocks() = default;
    explicit RowBlocks(const Rect& area)
        : m_area(area),
          m_left(area.left & ~(length - 1)),
          m_blocks(std::max((area.right - m_left + length - 1) / length, 0)),
          m_marks(size_t(m_blocks) * size_t(std::max(area.bottom - area.top, 0)))
    {
    }

    const Rect& area() const { return m_area; }

    // Columns from `left` to before `right`, as far as they lie in the area. Each row belongs to one thread.
    void Mark(int v, int left, int right)
    {
        left = std::max<int>(left, m_area.left);
        right = std::min<int>(right, m_area.right);
        if (v < m_area.top || v >= m_area.bottom || left >= right)
            return;
        uint8_t* const row = Row(v);
        std::fill(row + (left - m_left) / length, row + (right - 1 - m_left) / length + 1, 1);
    }

    // Calls visit(left, right) for the columns of each run of marked blocks.
    template <class Visit>
    void ForRuns(int v, const Visit& visit) const
    {
        if (v < m_area.top || v >= m_area.bottom)
            return;
        const uint8_t* const row = const_cast<RowBlocks*>(this)->Row(v);
        for (int block = 0; block < m_blocks; ++block) {
            const int first = block;
            while (block < m_blocks && row[block])
                ++block;
            if (block > first)
                visit(std::max<int>(m_left + first * length, m_area.left),
                      std::min<int>(m_left + block * length, m_area.right));
        }
    }

    // Marks all within so many pixels of what others mark.
    void MarkAround(const RowBlocks& others, int reach)
    {
        for (int v = others.m_area.top; v < others.m_area.bottom; ++v)
            others.ForRuns(v, [&](int left, int right) {
                for (int down = -reach; down <= reach; ++down)
                    Mark(v + down, left - reach, right + reach);
            });
    }

private:
    uint8_t* Row(int v) { return m_marks.data() + size_t(v - m_area.top) * size_t(m_blocks); }

    Rect m_area = {};
    int m_left = 0; // where the first block begins
    int m_blocks = 0;
    std::vector<uint8_t> m_marks;
};

// Calls visit(column, row) for the tiles of a layer below marked blocks.
template <class Visit>
void for_tiles_below(const RowBlocks& blocks, const Rect& layer, const Visit& visit)
{
    const int first = std::max(blocks.area().top, layer.top), end = std::min(blocks.area().bottom, layer.bottom);
    for (int row = first / tile_size; row * tile_size < end; ++row) {
        std::vector<bool> marked(size_t(layer.right / tile_size + 1));
        for (int v = std::max(row * tile_size, first); v < std::min((row + 1) * tile_size, end); ++v)
            blocks.ForRuns(v, [&](int left, int right) {
                for (int h = std::max(left, 0) / tile_size; h * tile_size < std::min<int>(right, layer.right); ++h)
                    marked[size_t(h)] = true;
            });
        for (size_t column = 0; column < marked.size(); ++column)
            if (marked[column])
                visit(int(column), row);
    }
}
