#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// Cameras store pictures as they were held, and a number that tells how the picture stands: 1 as it is stored, 2 to 4
// mirrored or upside down, 5 to 8 also with rows for columns. This takes the stored rows from the top, and hands out
// runs of the picture that stands.
class UprightRows
{
public:
    using Put = std::function<void(int row, int column, std::span<const uint32_t> pixels)>;
    UprightRows(int stored_width, int stored_height, int orientation, Put put);

    int width() const { return m_swaps ? m_height : m_width; }
    int height() const { return m_swaps ? m_width : m_height; }
    void Add(std::span<const uint32_t> stored_row);

private:
    void PutColumns();

    const int m_width, m_height; // as stored
    const bool m_swaps, m_from_right, m_from_bottom;
    const Put m_put;
    std::vector<uint32_t> m_rows; // that wait: whole tiles are written much faster than columns
    int m_taken = 0;
};
