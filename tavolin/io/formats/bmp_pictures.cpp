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

class BmpReader : public PlainPictureReader
{
public:
    explicit BmpReader(std::istream& stream) : m_file(stream) { m_bottom_up = true; }

    int16_t Open() override
    {
        std::array<uint8_t, file_header_size + info_header_size> header;
        m_file.Read(header);
        m_width = int(little_endian<4>(&header[18]));
        m_height = int(little_endian<4>(&header[22]));
        if (header[0] != 'B' || header[1] != 'M' || !IsSide(m_width) || !IsSide(m_height))
            return message_no_bitmap;
        m_bits = little_endian<2>(&header[28]);
        const bool known = m_bits == 4 || m_bits == 8 || m_bits == 24;
        if (!known || little_endian<2>(&header[26]) != 1 || little_endian<4>(&header[30]) != 0)
            return message_unknown_kind;
        m_resolution = float(int32_t(little_endian<4>(&header[38])) / 100.0 * centimetres_per_inch);
        if (m_bits <= 8)
            ReadPalette(file_header_size + uint64_t(little_endian<4>(&header[14])));
        m_file.Seek(little_endian<4>(&header[10]));
        m_row.resize(padded((size_t(m_width) * m_bits + 7) / 8));
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        if (!m_file.Read(m_row))
            return false;
        for (size_t i = 0; i < pixels.size(); i++)
            pixels[i] = m_bits == 24  ? little_endian<3>(&m_row[3 * i])
                        : m_bits == 8 ? m_palette[m_row[i]]
                                      : m_palette[m_row[i / 2] >> (i % 2 ? 0 : 4) & 15];
        return true;
    }

private:
    static bool IsSide(int side) { return side >= least_side && side <= largest_side; }

    void ReadPalette(uint64_t place)
    {
        std::array<uint8_t, 4 * 256> entries;
        m_file.Seek(place);
        m_file.Read(entries);
        for (size_t i = 0; i < m_palette.size(); i++)
            m_palette[i] = little_endian<3>(&entries[4 * i]);
    }

    FileBytes m_file;
    uint32_t m_bits = 0; // of a pixel
    std::array<uint32_t, 256> m_palette = {};
    std::vector<uint8_t> m_row;
};

std::string make_header(const PlainPictureForm& form)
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

void append_row(std::span<const uint32_t> pixels, const PlainPictureForm&, std::string& bytes)
{
    for (const uint32_t pixel : pixels)
        append_little_endian(bytes, pixel, 3);
    bytes.append(padded(pixels.size() * 3) - pixels.size() * 3, '\0');
}

} // namespace

std::unique_ptr<PlainPictureReader> read_bmp_picture(std::istream& stream)
{
    return std::make_unique<BmpReader>(stream);
}

const PlainPictureFormat bmp_format = {make_header, append_row, true};
