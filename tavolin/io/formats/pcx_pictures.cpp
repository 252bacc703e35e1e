#include "tavolin/io/formats/file_bytes.h"
#include "tavolin/io/formats/plain_pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr int16_t message_not_readable = 145;
constexpr size_t header_size = 128;
constexpr int most_in_run = 63;
constexpr uint8_t run_mark = 0xC0;

constexpr uint32_t colour_at(const uint8_t* bytes)
{
    return uint32_t(bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
}

// A row is stored plane after plane, each with the same bits of all pixels; runs may go across planes.
class PcxReader : public PlainPictureReader
{
public:
    explicit PcxReader(std::istream& stream) : m_file(stream) {}

    int16_t Open() override
    {
        std::array<uint8_t, header_size> header;
        m_file.Read(header);
        const auto side = [&](size_t at) {
            return int(little_endian<2>(&header[at + 4])) - int(little_endian<2>(&header[at])) + 1;
        };
        m_width = side(4);
        m_height = side(6);
        m_bits = header[3];
        m_planes = header[65];
        m_line_bytes = little_endian<2>(&header[66]);
        const bool known = m_bits == 8
                               ? m_planes >= 1 && m_planes <= 8
                               : (m_bits == 1 || m_bits == 2 || m_bits == 4) && m_planes >= 1 && m_bits * m_planes <= 4;
        if (header[0] != 10 || m_width < 2 || m_height < 2 || !known || m_line_bytes * 8 < size_t(m_width) * m_bits)
            return message_not_readable;
        m_resolution = float(little_endian<2>(&header[12]));
        ChoosePalette(header[1], &header[16]);
        m_file.Seek(header_size);
        m_row.resize(m_planes * m_line_bytes);
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        if (!Unpack())
            return false;
        if (IsTrueColour())
            for (size_t i = 0; i < pixels.size(); i++)
                pixels[i] = uint32_t(m_row[i] << 16 | m_row[m_line_bytes + i] << 8 | m_row[2 * m_line_bytes + i]);
        else
            for (size_t i = 0; i < pixels.size(); i++)
                pixels[i] = m_palette[IndexAt(i)];
        return true;
    }

private:
    bool IsTrueColour() const { return m_bits == 8 && m_planes == 3; }

    void ChoosePalette(int version, const uint8_t* in_header)
    {
        constexpr int without_palette = 3, with_large_palette = 5;
        const size_t count = m_bits == 8 ? 256 : size_t(1) << m_bits * m_planes;
        for (size_t i = 0; i < count; i++)
            m_palette[i] = uint32_t(i * 255 / (count - 1)) * 0x010101;
        if (version == without_palette) {
            if (m_bits == 1 && m_planes == 3)
                for (uint32_t i = 0; i < 8; i++)
                    m_palette[i] = (i & 4 ? 0xFF0000 : 0) | (i & 2 ? 0xFF00 : 0) | (i & 1 ? 0xFF : 0);
            return;
        }
        std::array<uint8_t, 1 + 3 * 256> at_end;
        if (version == with_large_palette && m_bits == 8 && m_file.size() >= header_size + at_end.size()) {
            m_file.Seek(m_file.size() - at_end.size());
            m_file.Read(at_end);
            if (at_end[0] == 12) {
                for (size_t i = 0; i < 256; i++)
                    m_palette[i] = colour_at(&at_end[1 + 3 * i]);
                return;
            }
        }
        // One of equal colours says nothing.
        const size_t stored = std::min<size_t>(count, 16);
        if (!std::equal(in_header, in_header + 3 * (stored - 1), in_header + 3))
            for (size_t i = 0; i < stored; i++)
                m_palette[i] = colour_at(in_header + 3 * i);
    }

    // Further planes of 8 bits hold no colours.
    uint32_t IndexAt(size_t pixel) const
    {
        if (m_bits == 8)
            return m_row[pixel];
        const size_t bit = pixel * m_bits;
        uint32_t index = 0;
        for (size_t plane = m_planes; plane-- > 0;)
            index = index << m_bits |
                    (m_row[plane * m_line_bytes + bit / 8] >> (8 - m_bits - bit % 8) & ((1u << m_bits) - 1));
        return index;
    }

    bool Unpack()
    {
        for (size_t i = 0; i < m_row.size();) {
            int value = m_file.Next();
            size_t count = 1;
            if (value >= run_mark) {
                count = size_t(value & most_in_run);
                value = m_file.Next();
            }
            if (value == FileBytes::at_end)
                return false;
            count = std::min(count, m_row.size() - i);
            std::fill_n(&m_row[i], count, uint8_t(value));
            i += count;
        }
        return true;
    }

    FileBytes m_file;
    size_t m_bits = 0; // of a pixel in each plane
    size_t m_planes = 0;
    size_t m_line_bytes = 0; // of a plane's row
    std::array<uint32_t, 256> m_palette = {};
    std::vector<uint8_t> m_row;
};

constexpr size_t stored_width(size_t width)
{
    return (width + 1) & ~size_t(1);
}

std::string make_header(const PlainPictureForm& form)
{
    const auto resolution = uint32_t(std::lround(form.resolution));
    std::string bytes = {10, 5, 1, 8}; // maker, version, packed in runs, bits of a plane
    append_little_endian(bytes, 0, 4);
    append_little_endian(bytes, uint32_t(form.width - 1), 2);
    append_little_endian(bytes, uint32_t(form.height - 1), 2);
    append_little_endian(bytes, resolution, 2);
    append_little_endian(bytes, resolution, 2);
    bytes.resize(65);
    bytes += 3; // planes
    append_little_endian(bytes, uint32_t(stored_width(size_t(form.width))), 2);
    append_little_endian(bytes, 1, 2); // in colour
    append_little_endian(bytes, 640, 2);
    append_little_endian(bytes, 480, 2);
    bytes.resize(header_size);
    return bytes;
}

void append_row(std::span<const uint32_t> pixels, const PlainPictureForm&, std::string& bytes)
{
    std::vector<uint8_t> planes;
    planes.reserve(3 * stored_width(pixels.size()));
    for (const int shift : {16, 8, 0}) {
        for (const uint32_t pixel : pixels)
            planes.push_back(uint8_t(pixel >> shift));
        planes.resize((planes.size() + 1) & ~size_t(1));
    }
    for (size_t i = 0; i < planes.size();) {
        const uint8_t value = planes[i];
        size_t count = 1;
        while (i + count < planes.size() && planes[i + count] == value)
            count++;
        i += count;
        if (count == 1 && value < 64) {
            bytes += char(value);
            continue;
        }
        for (; count > 0; count -= std::min<size_t>(count, most_in_run)) {
            bytes += char(run_mark | std::min<size_t>(count, most_in_run));
            bytes += char(value);
        }
    }
}

} // namespace

std::unique_ptr<PlainPictureReader> read_pcx_picture(std::istream& stream)
{
    return std::make_unique<PcxReader>(stream);
}

const PlainPictureFormat pcx_format = {make_header, append_row, false};
