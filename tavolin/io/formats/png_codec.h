#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>
#include <vector>

struct png_struct_def;
struct png_info_def;

// PNG files, row by row. Damaged data never ends more than the reading.

class PngReader
{
public:
    explicit PngReader(std::istream& stream) : m_stream(stream) {}
    ~PngReader();
    PngReader(const PngReader&) = delete;

    // False: no PNG file, or damaged from the start. Of pictures that are too large for a document only the size is
    // read.
    bool Open();

    int width() const { return m_width; }
    int height() const { return m_height; }
    bool has_transparency() const { return m_transparency; } // more than that of single colours of a palette
    bool holds_more() const { return m_holds_more; }         // than is read: finer colours, clear ones, or frames
    float resolution() const;                                // pixels per inch; 0: the file has none
    std::vector<uint8_t> profile() const;

    // Interlaced files come in seven passes, each of which holds some pixels of some rows.
    struct Pass {
        int first_row, row_step, first_column, column_step;
        int rows, columns;
    };
    std::vector<Pass> passes() const;

    // The pixels of the next row, 0xTTRRGGBB. False: damaged.
    bool ReadRow(int columns, uint32_t* pixels);

private:
    enum class Samples { palette, grey, grey_with_alpha, colour, colour_with_alpha };

    bool ReadHeader();
    void ChooseSamples();
    void ReadPalette();
    void ToPixels(int columns, uint32_t* pixels) const;

    std::istream& m_stream;
    png_struct_def* m_png = nullptr;
    png_info_def* m_info = nullptr;
    int m_width = 0;
    int m_height = 0;
    bool m_transparency = false;
    bool m_holds_more = false;
    Samples m_samples = Samples::colour;
    std::vector<uint32_t> m_palette;
    std::vector<uint8_t> m_row;
};

class PngWriter
{
public:
    explicit PngWriter(std::ostream& stream) : m_stream(stream) {}
    ~PngWriter();
    PngWriter(const PngWriter&) = delete;

    // `profile_name`: 1 to 79 characters of Latin-1.
    bool Begin(int width, int height, float resolution, bool with_transparency, std::span<const uint8_t> profile,
               const std::string& profile_name);
    bool WriteRow(uint32_t* pixels); // changes them
    bool Finish();

private:
    std::ostream& m_stream;
    png_struct_def* m_png = nullptr;
    png_info_def* m_info = nullptr;
};
