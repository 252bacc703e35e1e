#pragma once

#include "tavolin/io/formats/file_bytes.h"

#include <array>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <span>
#include <string>
#include <vector>

// GIF files: pictures of at most 256 colours, packed by LZW. Colours are 0x00RRGGBB.

// In which order the rows of a picture are stored.
std::vector<int> gif_row_order(int height, bool interlaced);

// The first picture of a file. Its rows come as they are stored.
class gif_reader
{
public:
    explicit gif_reader(std::istream& stream) : file_(stream) {}

    enum class state { sound, no_gif, unknown_version };
    state Open();

    int width() const { return width_; }
    int height() const { return height_; }
    bool interlaced() const { return interlaced_; }
    const std::array<uint32_t, 256>& palette() const { return palette_; }
    std::optional<uint8_t> transparent_index() const { return transparent_index_; }

    enum class row { read, missing, damaged }; // missing: the file ends before
    row ReadRow(std::span<uint8_t> indices);

private:
    static constexpr int most_codes = 4096;

    bool FindPicture();
    void ReadPalette(int packed);
    void SkipBlocks();
    void ReadControl();

    int NextDataByte();
    int NextCode();
    row Decode();
    void ResetTable();

    file_bytes file_;
    int width_ = 0;
    int height_ = 0;
    bool interlaced_ = false;
    std::array<uint32_t, 256> palette_ = {};
    std::optional<uint8_t> transparent_index_;

    int left_in_block_ = 0;
    uint32_t bits_ = 0;
    int bit_count_ = 0;

    // Every code stands for the string of another one and one more index.
    struct entry {
        uint16_t start;
        uint8_t last;
        uint8_t first;
    };
    std::array<entry, most_codes> table_;
    int symbol_bits_ = 0;
    int code_bits_ = 0;
    int next_code_ = 0;
    int previous_ = 0;            // none: the next code starts anew
    std::vector<uint8_t> string_; // of the last code, what is left of it, backwards
};

struct gif_form {
    int width = 0;
    int height = 0;
    int bits = 8; // of an index, from 1
    bool interlaced = false;
    bool transparent = false; // the last colour is
    bool animated = false;
};

struct gif_timing {
    int delay = 0; // hundredths of a second
    int disposal = 0;
};

class gif_writer
{
public:
    gif_writer(std::ostream& stream, const gif_form& form) : stream_(stream), form_(form) {}

    void Begin(std::span<const uint32_t> palette);
    void Loop(int count);
    void WritePicture(std::span<const uint8_t> indices, const gif_timing& timing = {});
    void Finish();

private:
    static constexpr int code_limit = 4094;

    void BeginPicture(const gif_timing& timing);
    void EndPicture();
    void Put(const std::string& bytes);
    void PutBlock(size_t size);
    void Add(uint8_t index);
    void Emit(int code);
    void StartTable();
    void RestartTable();
    void WidenForReader();
    uint32_t& Slot(int start, uint8_t index);

    std::ostream& stream_;
    const gif_form form_;
    std::string data_; // waits for a full block

    uint64_t bits_ = 0;
    int bit_count_ = 0;

    // Hashed by the code of a string and the index behind it: both, and the code of the longer string.
    std::vector<uint32_t> slots_;
    std::vector<int> lengths_; // of the strings
    int symbol_bits_ = 0;
    int code_bits_ = 0;
    int next_code_ = 0;
    int current_ = 0;    // the string so far
    int free_store_ = 0; // decides where the table starts anew
};
