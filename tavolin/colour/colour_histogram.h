#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// Finds the few colours that stand best for the many of a picture. indexed_colours.h gives every pixel its place among
// them.
class ColourHistogram
{
public:
    static constexpr int bits = 5; // of each channel that count

    void Add(std::span<const uint32_t> pixels); // 0x..RRGGBB

    // Like colours stand near each other. A picture of few colours gives fewer than `most`, one without pixels a single
    // one.
    std::vector<uint32_t> Palette(size_t most) const;

private:
    std::vector<uint16_t> m_bins = std::vector<uint16_t>(size_t(1) << 3 * bits); // of like colours, red first
};
