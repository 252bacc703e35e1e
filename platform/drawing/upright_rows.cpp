#include "platform/drawing/upright_rows.h"

#include <algorithm>

namespace
{

constexpr int most_waiting = 128;

bool is_one_of(int orientation, std::initializer_list<int> others)
{
    return std::ranges::find(others, orientation) != others.end();
}

} // namespace

UprightRows::UprightRows(int stored_width, int stored_height, int orientation, Put put)
    : m_width(stored_width),
      m_height(stored_height),
      m_swaps(is_one_of(orientation, {5, 6, 7, 8})),
      m_from_right(is_one_of(orientation, {2, 3, 7, 8})),
      m_from_bottom(is_one_of(orientation, {3, 4, 6, 7})),
      m_put(std::move(put))
{
}

void UprightRows::Add(std::span<const uint32_t> stored_row)
{
    m_rows.insert(m_rows.end(), stored_row.begin(), stored_row.end());
    ++m_taken;
    if (m_swaps) {
        if (m_taken == m_height || m_taken % most_waiting == 0)
            PutColumns();
        return;
    }
    if (m_from_right)
        std::ranges::reverse(m_rows);
    m_put(m_from_bottom ? m_height - m_taken : m_taken - 1, 0, m_rows);
    m_rows.clear();
}

void UprightRows::PutColumns()
{
    const size_t width = size_t(m_width), count = m_rows.size() / width;
    std::vector<uint32_t> run(count);
    for (size_t column = 0; column < width; ++column) {
        for (size_t row = 0; row < count; ++row)
            run[m_from_bottom ? count - 1 - row : row] = m_rows[row * width + column];
        m_put(int(m_from_right ? width - 1 - column : column),
              m_from_bottom ? m_height - m_taken : m_taken - int(count), run);
    }
    m_rows.clear();
}
