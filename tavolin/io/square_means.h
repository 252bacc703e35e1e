#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

// Makes a picture small: each pixel becomes the mean of a square of the large one, so that thin lines stay. Of a large
// square, some eight rows and columns are looked at.
class SquareMeans
{
public:
    // The size of the large picture, and the side of the squares.
    SquareMeans(int height, int width, int side)
        : m_width(width),
          m_side(side),
          m_apart(std::max(side / 8, 1)),
          m_columns((width + side - 1) / side),
          m_sums(size_t((height + side - 1) / side) * size_t(m_columns))
    {
    }

    // The size of the small one.
    int Height() const { return int(m_sums.size()) / m_columns; }
    int Width() const { return m_columns; }

    bool LooksAt(int row_or_column) const { return row_or_column % m_side % m_apart == 0; }

    // Of the large picture. The four bytes of a pixel may mean anything.
    void Add(int row, int column, uint32_t pixel)
    {
        Sum& sum = m_sums[size_t(row / m_side) * size_t(m_columns) + size_t(column / m_side)];
        for (int byte = 0; byte < 4; ++byte)
            sum.bytes[byte] += pixel >> 8 * byte & 0xFF;
        ++sum.pixels;
    }
    void AddRow(int row, const uint32_t* pixels)
    {
        for (int left = 0; left < m_width; left += m_side)
            for (int h = left; h < std::min(left + m_side, m_width); h += m_apart)
                Add(row, h, pixels[h]);
    }

    // From the small picture's corner; 0 where nothing was added.
    std::vector<uint32_t> Pixels() const
    {
        std::vector<uint32_t> pixels;
        for (const Sum& sum : m_sums) {
            uint32_t mean = 0;
            for (int byte = 0; byte < 4 && sum.pixels; ++byte)
                mean |= (sum.bytes[byte] + sum.pixels / 2) / sum.pixels << 8 * byte;
            pixels.push_back(mean);
        }
        return pixels;
    }

private:
    struct Sum {
        uint32_t bytes[4] = {};
        uint32_t pixels = 0;
    };

    int m_width;
    int m_side;
    int m_apart; // those that are looked at
    int m_columns;
    std::vector<Sum> m_sums;
};
