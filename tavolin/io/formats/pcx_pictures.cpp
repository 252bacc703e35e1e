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
class pcx_reader : public plain_picture_reader
{
public:
    explicit pcx_reader(std::istream& stream) : file_(stream) {}

    int16_t Open() override
    {
        std::array<uint8_t, header_size> header;
        file_.Read(header);
        const auto side = [&](size_t at) {
            return int(little_endian<2>(&header[at + 4])) - int(little_endian<2>(&header[at])) + 1;
        };
        width_ = side(4);
        height_ = side(6);
        bits_ = header[3];
        planes_ = header[65];
        line_bytes_ = little_endian<2>(&header[66]);
        const bool known = bits_ == 8
                               ? planes_ >= 1 && planes_ <= 8
                               : (bits_ == 1 || bits_ == 2 || bits_ == 4) && planes_ >= 1 && bits_ * planes_ <= 4;
        if (header[0] != 10 || width_ < 2 || height_ < 2 || !known || line_bytes_ * 8 < size_t(width_) * bits_)
            return message_not_readable;
        resolution_ = float(little_endian<2>(&header[12]));
        ChoosePalette(header[1], &header[16]);
        file_.Seek(header_size);
        row_.resize(planes_ * line_bytes_);
        return 0;
    }

    bool ReadRow(std::span<uint32_t> pixels) override
    {
        if (!Unpack())
            return false;
        if (IsTrueColour())
            for (size_t i = 0; i < pixels.size(); i++)
                pixels[i] = uint32_t(row_[i] << 16 | row_[line_bytes_ + i] << 8 | row_[2 * line_bytes_ + i]);
        else
            for (size_t i = 0; i < pixels.size(); i++)
                pixels[i] = palette_[IndexAt(i)];
        return true;
    }

private:
    bool IsTrueColour() const { return bits_ == 8 && planes_ == 3; }

    void ChoosePalette(int version, const uint8_t* in_header)
    {
        constexpr int without_palette = 3, with_large_palette = 5;
        const size_t count = bits_ == 8 ? 256 : size_t(1) << bits_ * planes_;
        for (size_t i = 0; i < count; i++)
            palette_[i] = uint32_t(i * 255 / (count - 1)) * 0x010101;
        if (version == without_palette) {
            if (bits_ == 1 && planes_ == 3)
                for (uint32_t i = 0; i < 8; i++)
                    palette_[i] = (i & 4 ? 0xFF0000 : 0) | (i & 2 ? 0xFF00 : 0) | (i & 1 ? 0xFF : 0);
            return;
        }
        std::array<uint8_t, 1 + 3 * 256> at_end;
        if (version == with_large_palette && bits_ == 8 && file_.size() >= header_size + at_end.size()) {
            file_.Seek(file_.size() - at_end.size());
            file_.Read(at_end);
            if (at_end[0] == 12) {
                for (size_t i = 0; i < 256; i++)
                    palette_[i] = colour_at(&at_end[1 + 3 * i]);
                return;
            }
        }
        // One of equal colours says nothing.
        const size_t stored = std::min<size_t>(count, 16);
        if (!std::equal(in_header, in_header + 3 * (stored - 1), in_header + 3))
            for (size_t i = 0; i < stored; i++)
                palette_[i] = colour_at(in_header + 3 * i);
    }

    // Further planes of 8 bits hold no colours.
    uint32_t IndexAt(size_t pixel) const
    {
        if (bits_ == 8)
            return row_[pixel];
        const size_t bit = pixel * bits_;
        uint32_t index = 0;
        for (size_t plane = planes_; plane-- > 0;)
            index =
                index << bits_ | (row_[plane * line_bytes_ + bit / 8] >> (8 - bits_ - bit % 8) & ((1u << bits_) - 1));
        return index;
    }

    bool Unpack()
    {
        for (size_t i = 0; i < row_.size();) {
            int value = file_.Next();
            size_t count = 1;
            if (value >= run_mark) {
                count = size_t(value & most_in_run);
                value = file_.Next();
            }
            if (value == file_bytes::at_end)
                return false;
            count = std::min(count, row_.size() - i);
            std::fill_n(&row_[i], count, uint8_t(value));
            i += count;
        }
        return true;
    }

    file_bytes file_;
    size_t bits_ = 0; // of a pixel in each plane
    size_t planes_ = 0;
    size_t line_bytes_ = 0; // of a plane's row
    std::array<uint32_t, 256> palette_ = {};
    std::vector<uint8_t> row_;
};

constexpr size_t stored_width(size_t width)
{
    return (width + 1) & ~size_t(1);
}

std::string make_header(const plain_picture_form& form)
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

void append_row(std::span<const uint32_t> pixels, const plain_picture_form&, std::string& bytes)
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

std::unique_ptr<plain_picture_reader> read_pcx_picture(std::istream& stream)
{
    return std::make_unique<pcx_reader>(stream);
}

const plain_picture_format pcx_format = {make_header, append_row, false};
