#include "tavolin/io/formats/file_bytes.h"
#include "tavolin/io/formats/plain_pictures.h"

#include <algorithm>
#include <array>
#include <optional>

namespace
{

constexpr int16_t message_not_readable = 146;
constexpr size_t header_size = 18;
constexpr int least_side = 5;
constexpr uint32_t longest_map = 2048;
constexpr size_t longest_name = 255;

enum class TargaKind { mapped = 1, colour = 2, grey = 3 };
constexpr int packed = 8; // added to the kind

constexpr uint32_t five_bit_colour(uint32_t value)
{
    return (value >> 10 & 31) << 19 | (value >> 5 & 31) << 11 | (value & 31) << 3;
}

class TargaReader : public PlainPictureReader
{
public:
    explicit TargaReader(std::istream& stream) : m_file(stream) {}

    int16_t Open() override
    {
        std::array<uint8_t, header_size> header;
        m_file.Read(header);
        m_packed = header[2] > packed;
        m_kind = TargaKind(header[2] - (m_packed ? packed : 0));
        m_width = int(little_endian<2>(&header[12]));
        m_height = int(little_endian<2>(&header[14]));
        m_pixel_bytes = (header[16] + 7u) / 8;
        m_right_to_left = header[17] & 0x10;
        m_bottom_up = !(header[17] & 0x20);
        if (m_width < least_side || m_height < least_side || !IsKnown())
            return message_not_readable;
        m_has_alpha = m_kind == TargaKind::colour && m_pixel_bytes == 4;
        m_file.Skip(header[0]);
        if ((header[1] && !ReadMap(&header[3])) || (m_kind == TargaKind::mapped && m_map.empty()))
            return message_not_readable;
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        for (uint32_t& pixel : pixels) {
            const std::optional<uint32_t> value = m_packed ? NextUnpacked() : NextValue();
            if (!value)
                return false;
            pixel = ColourOf(*value);
        }
        if (m_right_to_left)
            std::ranges::reverse(pixels);
        return true;
    }

private:
    bool IsKnown() const
    {
        switch (m_kind) {
        case TargaKind::mapped:
        case TargaKind::grey:
            return m_pixel_bytes == 1 || m_pixel_bytes == 2;
        case TargaKind::colour:
            return m_pixel_bytes >= 2 && m_pixel_bytes <= 4;
        }
        return false;
    }

    // `fields`: first index, length, bits of an entry
    bool ReadMap(const uint8_t* fields)
    {
        const uint32_t length = little_endian<2>(fields + 2);
        const uint32_t entry_bytes = (fields[4] + 7u) / 8;
        if (length > longest_map || entry_bytes < 2 || entry_bytes > 4)
            return length == 0;
        m_first_index = little_endian<2>(fields);
        for (uint32_t i = 0; i < length; i++) {
            std::array<uint8_t, 4> entry = {};
            m_file.Read(std::span(entry).first(entry_bytes));
            m_map.push_back(entry_bytes == 2 ? five_bit_colour(little_endian<2>(entry.data()))
                                             : little_endian<3>(entry.data()));
        }
        return true;
    }

    std::optional<uint32_t> NextValue()
    {
        std::array<uint8_t, 4> bytes = {};
        if (!m_file.Read(std::span(bytes).first(m_pixel_bytes)))
            return {};
        return little_endian<4>(bytes.data());
    }

    // Runs may go on in the next row.
    std::optional<uint32_t> NextUnpacked()
    {
        if (m_left_in_run == 0) {
            const int start = m_file.Next();
            if (start == FileBytes::at_end)
                return {};
            m_left_in_run = (start & 0x7F) + 1;
            m_repeats = start & 0x80;
            if (m_repeats)
                m_repeated = NextValue();
        }
        m_left_in_run--;
        return m_repeats ? m_repeated : NextValue();
    }

    uint32_t ColourOf(uint32_t value) const
    {
        if (m_kind == TargaKind::grey)
            return (value & 0xFF) * 0x010101;
        if (m_kind == TargaKind::mapped) {
            const uint32_t index = value - m_first_index;
            return index < m_map.size() ? m_map[index] : 0;
        }
        return m_pixel_bytes == 2 ? five_bit_colour(value) : m_has_alpha ? value ^ 0xFF000000 : value;
    }

    FileBytes m_file;
    TargaKind m_kind = TargaKind::colour;
    bool m_packed = false;
    bool m_right_to_left = false;
    uint32_t m_pixel_bytes = 0;
    uint32_t m_first_index = 0;
    std::vector<uint32_t> m_map;

    int m_left_in_run = 0;
    bool m_repeats = false;
    std::optional<uint32_t> m_repeated;
};

std::string make_header(const PlainPictureForm& form)
{
    const std::string name = form.name.substr(0, longest_name);
    std::string bytes = {char(name.size()), 0, char(TargaKind::colour)};
    bytes.resize(12); // no map, no origin
    append_little_endian(bytes, uint32_t(form.width), 2);
    append_little_endian(bytes, uint32_t(form.height), 2);
    append_little_endian(bytes, form.with_alpha ? 32 : 24, 1);
    append_little_endian(bytes, 0, 1);
    return bytes + name;
}

void append_row(std::span<const uint32_t> pixels, const PlainPictureForm& form, std::string& bytes)
{
    for (const uint32_t pixel : pixels)
        append_little_endian(bytes, pixel, form.with_alpha ? 4 : 3);
}

} // namespace

std::unique_ptr<PlainPictureReader> read_targa_picture(std::istream& stream)
{
    return std::make_unique<TargaReader>(stream);
}

const PlainPictureFormat targa_format = {make_header, append_row, true};
