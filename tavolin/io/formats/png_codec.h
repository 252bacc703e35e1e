#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>
#include <vector>

struct png_struct_def;
struct png_info_def;

// PNG files, row by row. Damaged data never ends more than the reading.

class png_reader
{
public:
    explicit png_reader(std::istream& stream) : stream_(stream) {}
    ~png_reader();
    png_reader(const png_reader&) = delete;

    // False: no PNG file, or damaged from the start. Of pictures that are too large for a document only the size is
    // read.
    bool Open();

    int width() const { return width_; }
    int height() const { return height_; }
    bool has_transparency() const { return transparency_; } // more than that of single colours of a palette
    float resolution() const;                               // pixels per inch; 0: the file has none
    std::vector<uint8_t> profile() const;

    // Interlaced files come in seven passes, each of which holds some pixels of some rows.
    struct pass {
        int first_row, row_step, first_column, column_step;
        int rows, columns;
    };
    std::vector<pass> passes() const;

    // The pixels of the next row, 0xTTRRGGBB. False: damaged.
    bool ReadRow(int columns, uint32_t* pixels);

private:
    enum class samples { palette, grey, grey_with_alpha, colour, colour_with_alpha };

    bool ReadHeader();
    void ChooseSamples();
    void ReadPalette();
    void ToPixels(int columns, uint32_t* pixels) const;

    std::istream& stream_;
    png_struct_def* png_ = nullptr;
    png_info_def* info_ = nullptr;
    int width_ = 0;
    int height_ = 0;
    bool transparency_ = false;
    samples samples_ = samples::colour;
    std::vector<uint32_t> palette_;
    std::vector<uint8_t> row_;
};

class png_writer
{
public:
    explicit png_writer(std::ostream& stream) : stream_(stream) {}
    ~png_writer();
    png_writer(const png_writer&) = delete;

    // `profile_name`: 1 to 79 characters of Latin-1.
    bool Begin(int width, int height, float resolution, std::span<const uint8_t> profile,
               const std::string& profile_name);
    bool WriteRow(uint32_t* pixels); // changes them
    bool Finish();

private:
    std::ostream& stream_;
    png_struct_def* png_ = nullptr;
    png_info_def* info_ = nullptr;
};
