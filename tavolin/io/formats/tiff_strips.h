#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// The rows of one strip of a TIFF picture, one after the other, as the picture's bits stand in memory.
class TiffStrip
{
public:
    virtual ~TiffStrip() = default;
    virtual bool Next(std::span<uint8_t> row) = 0; // false: damaged
};

enum class TiffCompression : uint16_t {
    none = 1,
    ccitt = 2, // modified Huffman, for pictures of one bit
    lzw = 5,
    packbits = 32773,
    thunderscan = 32809, // for pictures of four bits
};

// `width` in pixels. Null for other compressions.
std::unique_ptr<TiffStrip> open_tiff_strip(TiffCompression compression, std::vector<uint8_t> data, int width);
