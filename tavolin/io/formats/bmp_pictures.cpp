#include "tavolin/io/formats/file_bytes.h"
#include "tavolin/io/formats/plain_pictures.h"

#include <array>
#include <cmath>

namespace
{

constexpr int16_t message_no_bitmap = 144;
constexpr int16_t message_unknown_kind = 147;
constexpr int least_side = 5, largest_side = 16382;
constexpr int file_header_size = 14, info_header_size = 40;
constexpr double centimetres_per_inch = 2.54;

constexpr size_t padded(size_t bytes)
{
    return (bytes + 3) & ~size_t(3);
}

class bmp_reader : public plain_picture_reader
{
public:
    explicit bmp_reader(std::istream& stream) : file_(stream) { bottom_up_ = true; }

    int16_t Open() override
    {
        std::array<uint8_t, file_header_size + info_header_size> header;
        file_.Read(header);
        width_ = int(little_endian<4>(&header[18]));
        height_ = int(little_endian<4>(&header[22]));
        if (header[0] != 'B' || header[1] != 'M' || !IsSide(width_) || !IsSide(height_))
            return message_no_bitmap;
        bits_ = little_endian<2>(&header[28]);
        const bool known = bits_ == 4 || bits_ == 8 || bits_ == 24;
        if (!known || little_endian<2>(&header[26]) != 1 || little_endian<4>(&header[30]) != 0)
            return message_unknown_kind;
        resolution_ = float(int32_t(little_endian<4>(&header[38])) / 100.0 * centimetres_per_inch);
        if (bits_ <= 8)
            ReadPalette(file_header_size + uint64_t(little_endian<4>(&header[14])));
        file_.Seek(little_endian<4>(&header[10]));
        row_.resize(padded((size_t(width_) * bits_ + 7) / 8));
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        if (!file_.Read(row_))
            return false;
        for (size_t i = 0; i < pixels.size(); i++)
            pixels[i] = bits_ == 24  ? little_endian<3>(&row_[3 * i])
                        : bits_ == 8 ? palette_[row_[i]]
                                     : palette_[row_[i / 2] >> (i % 2 ? 0 : 4) & 15];
        return true;
    }

private:
    static bool IsSide(int side) { return side >= least_side && side <= largest_side; }

    void ReadPalette(uint64_t place)
    {
        std::array<uint8_t, 4 * 256> entries;
        file_.Seek(place);
        file_.Read(entries);
        for (size_t i = 0; i < palette_.size(); i++)
            palette_[i] = little_endian<3>(&entries[4 * i]);
    }

    file_bytes file_;
    uint32_t bits_ = 0; // of a pixel
    std::array<uint32_t, 256> palette_ = {};
    std::vector<uint8_t> row_;
};

std::string make_header(const plain_picture_form& form)
{
    const auto image_size = uint32_t(padded(size_t(form.width) * 3) * size_t(form.height));
    const auto dots_per_metre = uint32_t(std::lround(form.resolution / centimetres_per_inch * 100));
    std::string bytes = "BM";
    append_little_endian(bytes, file_header_size + info_header_size + image_size, 4);
    append_little_endian(bytes, 0, 4);
    append_little_endian(bytes, file_header_size + info_header_size, 4);
    append_little_endian(bytes, info_header_size, 4);
    append_little_endian(bytes, uint32_t(form.width), 4);
    append_little_endian(bytes, uint32_t(form.height), 4);
    append_little_endian(bytes, 1, 2);  // plane
    append_little_endian(bytes, 24, 2); // bits
    append_little_endian(bytes, 0, 4);  // not compressed
    append_little_endian(bytes, image_size, 4);
    append_little_endian(bytes, dots_per_metre, 4);
    append_little_endian(bytes, dots_per_metre, 4);
    append_little_endian(bytes, 0, 4); // colours of the palette: none
    append_little_endian(bytes, 0, 4);
    return bytes;
}

void append_row(std::span<const uint32_t> pixels, const plain_picture_form&, std::string& bytes)
{
    for (const uint32_t pixel : pixels)
        append_little_endian(bytes, pixel, 3);
    bytes.append(padded(pixels.size() * 3) - pixels.size() * 3, '\0');
}

} // namespace

std::unique_ptr<plain_picture_reader> read_bmp_picture(std::istream& stream)
{
    return std::make_unique<bmp_reader>(stream);
}

const plain_picture_format bmp_format = {make_header, append_row, true};
