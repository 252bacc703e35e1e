#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <span>
#include <string>

// Picture files that are a header and rows of pixels: BMP, PCX and Targa.

class plain_picture_reader
{
public:
    virtual ~plain_picture_reader() = default;

    // 0, or the message that says why the file cannot be read.
    virtual int16_t Open() = 0;

    int width() const { return width_; }
    int height() const { return height_; }
    float resolution() const { return resolution_; } // pixels per inch; 0: the file has none
    bool has_alpha() const { return has_alpha_; }

    // The next row as it is stored, and its place in the picture. Pixels are 0x00RRGGBB; with alpha the top byte is how
    // clear they are. False: the file ends before.
    virtual bool ReadRow(std::span<uint32_t> pixels) = 0;
    int PlaceOfRow(int stored) const { return bottom_up_ ? height_ - 1 - stored : stored; }

protected:
    int width_ = 0;
    int height_ = 0;
    float resolution_ = 0;
    bool has_alpha_ = false;
    bool bottom_up_ = false;
};

std::unique_ptr<plain_picture_reader> read_bmp_picture(std::istream& stream);
std::unique_ptr<plain_picture_reader> read_pcx_picture(std::istream& stream);
std::unique_ptr<plain_picture_reader> read_targa_picture(std::istream& stream);

// --- Writing: the bytes of the header, then those of each row.

struct plain_picture_form {
    int width = 0;
    int height = 0;
    float resolution = 0;
    bool with_alpha = false; // Targa: the top byte of pixels is stored with them
    std::string name;        // Targa: stands in the file
};

struct plain_picture_format {
    std::string (*header)(const plain_picture_form& form);
    void (*append_row)(std::span<const uint32_t> pixels, const plain_picture_form& form, std::string& bytes);
    bool bottom_up;
};
extern const plain_picture_format bmp_format, pcx_format, targa_format;
