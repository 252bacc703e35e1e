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

enum class targa_kind { mapped = 1, colour = 2, grey = 3 };
constexpr int packed = 8; // added to the kind

constexpr uint32_t five_bit_colour(uint32_t value)
{
    return (value >> 10 & 31) << 19 | (value >> 5 & 31) << 11 | (value & 31) << 3;
}

class targa_reader : public plain_picture_reader
{
public:
    explicit targa_reader(std::istream& stream) : file_(stream) {}

    int16_t Open() override
    {
        std::array<uint8_t, header_size> header;
        file_.Read(header);
        packed_ = header[2] > packed;
        kind_ = targa_kind(header[2] - (packed_ ? packed : 0));
        width_ = int(little_endian<2>(&header[12]));
        height_ = int(little_endian<2>(&header[14]));
        pixel_bytes_ = (header[16] + 7u) / 8;
        right_to_left_ = header[17] & 0x10;
        bottom_up_ = !(header[17] & 0x20);
        if (width_ < least_side || height_ < least_side || !IsKnown())
            return message_not_readable;
        has_alpha_ = kind_ == targa_kind::colour && pixel_bytes_ == 4;
        file_.Skip(header[0]);
        if ((header[1] && !ReadMap(&header[3])) || (kind_ == targa_kind::mapped && map_.empty()))
            return message_not_readable;
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        for (uint32_t& pixel : pixels) {
            const std::optional<uint32_t> value = packed_ ? NextUnpacked() : NextValue();
            if (!value)
                return false;
            pixel = ColourOf(*value);
        }
        if (right_to_left_)
            std::ranges::reverse(pixels);
        return true;
    }

private:
    bool IsKnown() const
    {
        switch (kind_) {
        case targa_kind::mapped:
        case targa_kind::grey:
            return pixel_bytes_ == 1 || pixel_bytes_ == 2;
        case targa_kind::colour:
            return pixel_bytes_ >= 2 && pixel_bytes_ <= 4;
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
        first_index_ = little_endian<2>(fields);
        for (uint32_t i = 0; i < length; i++) {
            std::array<uint8_t, 4> entry = {};
            file_.Read(std::span(entry).first(entry_bytes));
            map_.push_back(entry_bytes == 2 ? five_bit_colour(little_endian<2>(entry.data()))
                                            : little_endian<3>(entry.data()));
        }
        return true;
    }

    std::optional<uint32_t> NextValue()
    {
        std::array<uint8_t, 4> bytes = {};
        if (!file_.Read(std::span(bytes).first(pixel_bytes_)))
            return {};
        return little_endian<4>(bytes.data());
    }

    // Runs may go on in the next row.
    std::optional<uint32_t> NextUnpacked()
    {
        if (left_in_run_ == 0) {
            const int start = file_.Next();
            if (start == file_bytes::at_end)
                return {};
            left_in_run_ = (start & 0x7F) + 1;
            repeats_ = start & 0x80;
            if (repeats_)
                repeated_ = NextValue();
        }
        left_in_run_--;
        return repeats_ ? repeated_ : NextValue();
    }

    uint32_t ColourOf(uint32_t value) const
    {
        if (kind_ == targa_kind::grey)
            return (value & 0xFF) * 0x010101;
        if (kind_ == targa_kind::mapped) {
            const uint32_t index = value - first_index_;
            return index < map_.size() ? map_[index] : 0;
        }
        return pixel_bytes_ == 2 ? five_bit_colour(value) : has_alpha_ ? value ^ 0xFF000000 : value;
    }

    file_bytes file_;
    targa_kind kind_ = targa_kind::colour;
    bool packed_ = false;
    bool right_to_left_ = false;
    uint32_t pixel_bytes_ = 0;
    uint32_t first_index_ = 0;
    std::vector<uint32_t> map_;

    int left_in_run_ = 0;
    bool repeats_ = false;
    std::optional<uint32_t> repeated_;
};

std::string make_header(const plain_picture_form& form)
{
    const std::string name = form.name.substr(0, longest_name);
    std::string bytes = {char(name.size()), 0, char(targa_kind::colour)};
    bytes.resize(12); // no map, no origin
    append_little_endian(bytes, uint32_t(form.width), 2);
    append_little_endian(bytes, uint32_t(form.height), 2);
    append_little_endian(bytes, form.with_alpha ? 32 : 24, 1);
    append_little_endian(bytes, 0, 1);
    return bytes + name;
}

void append_row(std::span<const uint32_t> pixels, const plain_picture_form& form, std::string& bytes)
{
    for (const uint32_t pixel : pixels)
        append_little_endian(bytes, pixel, form.with_alpha ? 4 : 3);
}

} // namespace

std::unique_ptr<plain_picture_reader> read_targa_picture(std::istream& stream)
{
    return std::make_unique<targa_reader>(stream);
}

const plain_picture_format targa_format = {make_header, append_row, true};
