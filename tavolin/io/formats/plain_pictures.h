#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <span>
#include <string>

// Picture files that are a header and rows of pixels: BMP, PCX and Targa.

class PlainPictureReader
{
public:
    virtual ~PlainPictureReader() = default;

    // 0, or the message that says why the file cannot be read.
    virtual int16_t Open() = 0;

    int width() const { return m_width; }
    int height() const { return m_height; }
    float resolution() const { return m_resolution; } // pixels per inch; 0: the file has none
    bool has_alpha() const { return m_has_alpha; }

    // The next row as it is stored, and its place in the picture. Pixels are 0x00RRGGBB; with alpha the top byte is how
    // clear they are. False: the file ends before.
    virtual bool ReadRow(std::span<uint32_t> pixels) = 0;
    int PlaceOfRow(int stored) const { return m_bottom_up ? m_height - 1 - stored : stored; }

protected:
    int m_width = 0;
    int m_height = 0;
    float m_resolution = 0;
    bool m_has_alpha = false;
    bool m_bottom_up = false;
};

std::unique_ptr<PlainPictureReader> read_bmp_picture(std::istream& stream);
std::unique_ptr<PlainPictureReader> read_pcx_picture(std::istream& stream);
std::unique_ptr<PlainPictureReader> read_targa_picture(std::istream& stream);

// --- Writing: the bytes of the header, then those of each row.

struct PlainPictureForm {
    int width = 0;
    int height = 0;
    float resolution = 0;
    bool with_alpha = false; // Targa: the top byte of pixels is stored with them
    std::string name;        // Targa: stands in the file
};

struct PlainPictureFormat {
    std::string (*header)(const PlainPictureForm& form);
    void (*append_row)(std::span<const uint32_t> pixels, const PlainPictureForm& form, std::string& bytes);
    bool bottom_up;
};
extern const PlainPictureFormat bmp_format, pcx_format, targa_format;
