#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Pictures whose pixels are places in a palette of at most 256 colours. Colours are 0x00RRGGBB; the top byte of pixels
// does not count.

// For every colour the entry of a palette that looks most like it. Of equal entries the first one.
class NearestColours
{
public:
    explicit NearestColours(std::span<const uint32_t> palette);

    uint8_t IndexOf(uint32_t pixel) const { return m_nearest[CellOf(pixel)]; }
    uint32_t ColourOf(uint8_t index) const { return m_palette[index]; }

private:
    static constexpr int bits = 5; // of each channel

    static constexpr size_t CellOf(uint32_t colour)
    {
        return (colour >> 19 & 31) << 2 * bits | (colour >> 11 & 31) << bits | (colour >> 3 & 31);
    }

    std::array<uint32_t, 256> m_palette = {};
    std::vector<uint8_t> m_nearest;
};

// Gives pixels entries that look right together: each hands on to its neighbours what its entry lacks. Rows come from
// top to bottom.
class ColourDither
{
public:
    ColourDither(const NearestColours& colours, int width);

    void MapRow(std::span<const uint32_t> pixels, uint8_t* indices);

private:
    using Colour = std::array<int, 3>; // in sixteenths

    const NearestColours& m_colours;
    std::array<std::vector<Colour>, 3> m_rows; // what this row and the next two take over; with a margin at each side
};
