#pragma once

#include "tavolin/base/files/gif_options.h"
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
class GifReader
{
public:
    explicit GifReader(std::istream& stream) : m_file(stream) {}

    enum class State { sound, no_gif, unknown_version };
    State Open();

    int width() const { return m_width; }
    int height() const { return m_height; }
    bool interlaced() const { return m_interlaced; }
    const std::array<uint32_t, 256>& palette() const { return m_palette; }
    std::optional<uint8_t> transparent_index() const { return m_transparent_index; }

    enum class Row { read, missing, damaged }; // missing: the file ends before
    Row ReadRow(std::span<uint8_t> indices);

    // Once all rows are read.
    bool HasFurtherPicture();

private:
    static constexpr int most_codes = 4096;

    int SkipExtensions(); // the kind of the block behind them
    bool FindPicture();
    void ReadPalette(int packed);
    void SkipBlocks();
    void ReadControl();

    int NextDataByte();
    int NextCode();
    Row Decode();
    void ResetTable();

    FileBytes m_file;
    int m_width = 0;
    int m_height = 0;
    bool m_interlaced = false;
    std::array<uint32_t, 256> m_palette = {};
    std::optional<uint8_t> m_transparent_index;

    int m_left_in_block = 0;
    bool m_data_ended = false;
    uint32_t m_bits = 0;
    int m_bit_count = 0;

    // Every code stands for the string of another one and one more index.
    struct Entry {
        uint16_t start;
        uint8_t last;
        uint8_t first;
    };
    std::array<Entry, most_codes> m_table;
    int m_symbol_bits = 0;
    int m_code_bits = 0;
    int m_next_code = 0;
    int m_previous = 0;            // none: the next code starts anew
    std::vector<uint8_t> m_string; // of the last code, what is left of it, backwards
};

struct GifForm {
    int width = 0;
    int height = 0;
    int bits = 8; // of an index, from 1
    bool interlaced = false;
    bool transparent = false; // the last colour is
    bool animated = false;
};

class GifWriter
{
public:
    GifWriter(std::ostream& stream, const GifForm& form) : m_stream(stream), m_form(form) {}

    void Begin(std::span<const uint32_t> palette);
    void Loop(int count);
    void WritePicture(std::span<const uint8_t> indices, const GifTiming& timing = {});
    void Finish();

private:
    static constexpr int code_limit = 4094;

    void BeginPicture(const GifTiming& timing);
    void EndPicture();
    void Put(const std::string& bytes);
    void PutBlock(size_t size);
    void Add(uint8_t index);
    void Emit(int code);
    void StartTable();
    void RestartTable();
    void WidenForReader();
    uint32_t& Slot(int start, uint8_t index);

    std::ostream& m_stream;
    const GifForm m_form;
    std::string m_data; // waits for a full block

    uint64_t m_bits = 0;
    int m_bit_count = 0;

    // Hashed by the code of a string and the index behind it: both, and the code of the longer string.
    std::vector<uint32_t> m_slots;
    std::vector<int> m_lengths; // of the strings
    int m_symbol_bits = 0;
    int m_code_bits = 0;
    int m_next_code = 0;
    int m_current = 0;    // the string so far
    int m_free_store = 0; // decides where the table starts anew
};
