#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// The rows of one strip of a TIFF picture, one after the other, as the picture's bits stand in memory.
class tiff_strip
{
public:
    virtual ~tiff_strip() = default;
    virtual bool Next(std::span<uint8_t> row) = 0; // false: damaged
};

enum class tiff_compression : uint16_t {
    none = 1,
    ccitt = 2, // modified Huffman, for pictures of one bit
    lzw = 5,
    packbits = 32773,
    thunderscan = 32809, // for pictures of four bits
};

// `width` in pixels. Null for other compressions.
std::unique_ptr<tiff_strip> open_tiff_strip(tiff_compression compression, std::vector<uint8_t> data, int width);
