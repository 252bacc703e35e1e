#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// How native documents store rows of pixels: as differences from the pixel to the left and the row above, in whichever
// of three forms is the shortest. The same pixels always give the same bytes.

enum class PixelKind : int16_t {
    grey = 0,        // inverted levels; only read
    level_quads = 1, // old files; only read, and without pixels
    quads = 5,       // like colour; only read
    colour = 7,
    mask = 8,
    depth = 9,
};

constexpr int bytes_per_pixel(PixelKind kind)
{
    return kind == PixelKind::quads || kind == PixelKind::colour || kind == PixelKind::depth ? 4 : 1;
}

// Rows of a channel, from the top on, as differences. Four-byte pixels come apart into planes, the top byte first.
class RowDifferences
{
public:
    RowDifferences(int width, PixelKind kind);

    std::span<const uint8_t> FromPixels(const void* pixels);

    int row_bytes() const { return int(m_row.size()); }

private:
    int m_width;
    PixelKind m_kind;
    bool m_is_first = true;
    std::vector<uint8_t> m_row;
    std::vector<uint8_t> m_previous;
    std::vector<uint8_t> m_result;
};

// The way back. First each row gets what stands above it, from the top on, then its pixels can be had on their own.
void add_row_above(std::span<uint8_t> differences, const uint8_t* above);
void pixels_from_differences(std::span<const uint8_t> differences, PixelKind kind, void* pixels);

// One code for all rows of a record: frequent bytes get few bits.
class HuffmanCode
{
public:
    using Histogram = std::array<uint64_t, 256>;

    HuffmanCode(); // for records without a table of their own
    explicit HuffmanCode(const Histogram& counts);

    // A table of pairs, as files have it: what follows a 0, what follows a 1. Values from 0x8000 on are bytes, others
    // four times the number of a pair. Nothing when it leads nowhere.
    static std::optional<HuffmanCode> FromTable(std::span<const std::array<uint16_t, 2>> table);
    const std::vector<std::array<uint16_t, 2>>& table() const { return m_table; }

    std::optional<size_t> EncodedBits(std::span<const uint8_t> bytes) const; // nothing when a byte has no code
    void Encode(std::span<const uint8_t> bytes, size_t bits, std::vector<uint8_t>& out) const; // as many as they take
    bool Decode(std::span<const uint8_t> code, std::span<uint8_t> bytes) const;

private:
    struct NoTable {
    };
    explicit HuffmanCode(NoTable) {}

    static constexpr int longest_code = 31;
    static constexpr int looked_up_bits = 11;

    struct CodeWord {
        uint32_t bits = 0;
        uint8_t length = 0; // 0: no code
    };
    // What the next bits say: up to four bytes, as far as their codes are complete.
    struct LookedUp {
        std::array<uint8_t, 4> bytes;
        uint16_t value;       // the first byte, or where in the table to go on
        uint8_t first_length; // of its code; 0: the code is longer
        uint8_t count;
        uint8_t length; // of the codes of all
    };

    void AssignCodes();
    void LookUpSeveral();

    std::vector<std::array<uint16_t, 2>> m_table;
    std::array<CodeWord, 256> m_codes;
    std::vector<LookedUp> m_lookup;
};

// A row with its header of four bytes. Its length is even, and at most `largest_coded_row`.
int largest_coded_row(int row_bytes);
void encode_row(const HuffmanCode& code, std::span<const uint8_t> differences, std::vector<uint8_t>& out); // appends
bool decode_row(const HuffmanCode& code, std::span<const uint8_t> coded, std::span<uint8_t> differences);
