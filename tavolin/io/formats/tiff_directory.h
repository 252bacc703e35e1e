#pragma once

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <set>
#include <vector>

// What a TIFF file says about its picture.

enum class TiffColours : uint16_t { white_is_zero = 0, black_is_zero = 1, rgb = 2, palette = 3, mask = 4, cmyk = 5 };

struct TiffDirectory {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t bits = 1; // of a sample
    uint32_t samples = 1;
    uint32_t compression = 1;
    TiffColours colours = TiffColours::white_is_zero;
    uint32_t planes = 1; // 1: samples of a pixel stand together; 2: each kind has its own strips
    uint32_t predictor = 1;
    uint32_t rows_per_strip = UINT32_MAX;
    bool is_in_tiles = false; // in place of strips
    std::vector<uint32_t> strip_offsets;
    std::vector<uint32_t> strip_sizes; // may be missing
    float resolution = 0;              // per unit; 0: none
    bool in_centimetres = false;
    int orientation = 1;              // for upright_rows
    bool multiplied_by_alpha = false; // the colours are
    std::vector<uint32_t> colour_map; // all red values, then green and blue, of 16 bits
    std::vector<uint8_t> profile;
    bool has_layers = false; // that other programs have put beside the picture
};

enum class TiffProblem { not_tiff, no_picture };

// The pictures in full size. Nothing is believed beyond the end of the file.
class TiffFile
{
public:
    explicit TiffFile(std::istream& stream);

    // The first one, and with each further call the next. Without `whole` only the sizes are read.
    std::optional<TiffDirectory> FindPicture(TiffProblem& problem, bool whole = true);

    // Ends where the file ends.
    std::vector<uint8_t> Read(uint64_t place, uint64_t count);

private:
    struct Entry {
        uint32_t tag, type, count;
        uint8_t value[4]; // or where the values stand
    };

    bool ReadHeader();
    uint32_t Number(const uint8_t* bytes, int count) const;
    std::vector<uint32_t> Values(const Entry& entry);
    void Take(const Entry& entry, TiffDirectory& picture);

    std::istream& m_stream;
    uint64_t m_size = 0;
    bool m_big_endian = false;
    uint32_t m_next_directory = 0; // 0: there is none
    std::set<uint32_t> m_seen;
};
