#include "tavolin/colour/indexed_colours.h"

#include <algorithm>

// From every entry of the palette its index spreads to the cells around until all have one.
NearestColours::NearestColours(std::span<const uint32_t> palette) : m_nearest(size_t(1) << 3 * bits)
{
    constexpr int steps = 1 << bits;
    constexpr int red = 1 << 2 * bits, green = 1 << bits, blue = 1;
    constexpr struct {
        int step, end;
    } ways[] = {{-green, 0}, {-blue, 0}, {green, steps - 1}, {blue, steps - 1}, {-red, 0}, {red, steps - 1}};

    std::vector<bool> taken(m_nearest.size());
    std::vector<int> cells; // in the order in which they got their index
    cells.reserve(m_nearest.size());
    const auto take = [&](int cell, uint8_t index) {
        if (taken[size_t(cell)])
            return;
        taken[size_t(cell)] = true;
        m_nearest[size_t(cell)] = index;
        cells.push_back(cell);
    };
    palette = palette.first(std::min(palette.size(), m_palette.size()));
    for (size_t i = 0; i < palette.size(); i++) {
        m_palette[i] = palette[i] & 0xFFFFFF;
        take(int(CellOf(palette[i])), uint8_t(i));
    }
    for (size_t i = 0; i < cells.size(); i++)
        for (const auto& way : ways)
            if (cells[i] / std::abs(way.step) % steps != way.end)
                take(cells[i] + way.step, m_nearest[size_t(cells[i])]);
}

ColourDither::ColourDither(const NearestColours& colours, int width) : m_colours(colours)
{
    m_rows.fill(std::vector<Colour>(size_t(width) + 2));
}

void ColourDither::MapRow(std::span<const uint32_t> pixels, uint8_t* indices)
{
    constexpr int most_error = 6144 >> 5; // more would show as streaks
    constexpr int shifts[] = {16, 8, 0};
    auto& [row, next, after] = m_rows;
    for (size_t h = 0; h < pixels.size(); h++) {
        const size_t here = h + 1;
        Colour wanted;
        uint32_t nearest = 0;
        for (size_t i = 0; i < 3; i++) {
            wanted[i] = row[here][i] + int(pixels[h] >> shifts[i] & 0xFF) * 16;
            nearest |= uint32_t(std::clamp(wanted[i] >> 4, 0, 255)) << shifts[i];
        }
        indices[h] = m_colours.IndexOf(nearest);
        const uint32_t taken = m_colours.ColourOf(indices[h]);
        for (size_t i = 0; i < 3; i++) {
            const int error = std::clamp(wanted[i] - int(taken >> shifts[i] & 0xFF) * 16, -most_error, most_error);
            row[here + 1][i] += error >> 2;
            next[here - 1][i] += 7 * error / 32;
            next[here][i] += error >> 2;
            next[here + 1][i] += error >> 3;
            after[here + 1][i] += error >> 3;
        }
    }
    std::ranges::fill(row, Colour());
    std::ranges::rotate(m_rows, m_rows.begin() + 1);
}
