#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Finds the few colours that stand best for the many of a picture.
class ColourHistogram
{
public:
    ColourHistogram();

    void Add(std::span<const uint32_t> pixels); // 0x..RRGGBB
    std::vector<uint32_t> Palette(size_t most) const;

private:
    struct Bin {
        uint64_t count = 0, red = 0, green = 0, blue = 0;
    };
    std::vector<Bin> bins; // of like colours
};
