#pragma once

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <vector>

// What a TIFF file says about its picture.

enum class tiff_colours : uint16_t { white_is_zero = 0, black_is_zero = 1, rgb = 2, palette = 3, mask = 4, cmyk = 5 };

struct tiff_directory {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t bits = 1; // of a sample
    uint32_t samples = 1;
    uint32_t compression = 1;
    tiff_colours colours = tiff_colours::white_is_zero;
    uint32_t planes = 1; // 1: samples of a pixel stand together; 2: each kind has its own strips
    uint32_t predictor = 1;
    uint32_t rows_per_strip = UINT32_MAX;
    bool is_in_tiles = false; // in place of strips
    std::vector<uint32_t> strip_offsets;
    std::vector<uint32_t> strip_sizes; // may be missing
    float resolution = 0;              // per unit; 0: none
    bool in_centimetres = false;
    std::vector<uint32_t> colour_map; // all red values, then green and blue, of 16 bits
    std::vector<uint8_t> profile;
};

enum class tiff_problem { not_tiff, no_picture };

// The first picture in full size. Nothing is believed beyond the end of the file.
class tiff_file
{
public:
    explicit tiff_file(std::istream& stream);

    // Without `whole` only the sizes are read.
    std::optional<tiff_directory> FindPicture(tiff_problem& problem, bool whole = true);

    // Ends where the file ends.
    std::vector<uint8_t> Read(uint64_t place, uint64_t count);

private:
    struct entry {
        uint32_t tag, type, count;
        uint8_t value[4]; // or where the values stand
    };

    uint32_t Number(const uint8_t* bytes, int count) const;
    std::vector<uint32_t> Values(const entry& entry);
    void Take(const entry& entry, tiff_directory& picture);

    std::istream& stream_;
    uint64_t size_ = 0;
    bool big_endian_ = false;
};
