#include "tavolin/io/native/record_reader.h"

#include "tavolin/base/toolbox/resource_byte_order.h"

#include <algorithm>
#include <istream>

namespace
{

constexpr int slots_in_header = 3;
constexpr int wanted_levels = 256;
constexpr int longest_table = 511;
constexpr int largest_side = 16382;

uint16_t read16(const uint8_t* bytes)
{
    return uint16_t(bytes[0] << 8 | bytes[1]);
}

uint32_t read32(const uint8_t* bytes)
{
    return uint32_t(read16(bytes)) << 16 | read16(bytes + 2);
}

bool is_known_kind(int kind)
{
    for (const pixel_kind known : {pixel_kind::grey, pixel_kind::level_quads, pixel_kind::quads, pixel_kind::colour,
                                   pixel_kind::mask, pixel_kind::depth})
        if (kind == int(known))
            return true;
    return false;
}

} // namespace

std::unique_ptr<riff_record_reader> riff_record_reader::Open(std::istream& stream, int64_t start)
{
    std::unique_ptr<riff_record_reader> reader(new riff_record_reader(stream));
    stream.clear();
    stream.seekg(0, std::ios::end);
    reader->end_ = stream.tellg();
    reader->start_ = start;
    std::array<uint8_t, record_header::size> bytes;
    stream.seekg(start);
    if (!reader->ReadBytes(bytes.data(), bytes.size()))
        return nullptr;
    reader->header_ = load_header(bytes);
    const record_header& header = reader->header_;
    if (header.version >> 16 != version_plain >> 16 || header.height < 0 || header.width < 0 ||
        header.height > largest_side || header.width > largest_side)
        return nullptr;
    return !reader->has_pixels() || reader->ReadTables() ? std::move(reader) : nullptr;
}

bool riff_record_reader::ReadBytes(void* bytes, size_t count)
{
    return bool(stream_.read(static_cast<char*>(bytes), std::streamsize(count)));
}

bool riff_record_reader::ReadTables()
{
    if (!is_known_kind(header_.kind) || header_.levels < 2 || header_.table_entries > longest_table)
        return false;
    kind_ = pixel_kind(header_.kind);
    if (!(header_.flags & record_flag::no_levels))
        stream_.seekg(header_.levels * (kind_ == pixel_kind::level_quads ? 4 : 1), std::ios::cur);
    for (int level = 0; header_.levels != wanted_levels && level < 256; level++)
        level_map_.push_back(uint8_t(std::min((wanted_levels - 1) * level / (header_.levels - 1), 255)));
    if (header_.table_entries <= 0) {
        code_.emplace();
        return bool(stream_);
    }
    std::vector<uint8_t> bytes(size_t(header_.table_entries) * 4);
    if (!ReadBytes(bytes.data(), bytes.size()))
        return false;
    std::vector<std::array<uint16_t, 2>> table;
    for (size_t i = 0; i < bytes.size(); i += 4)
        table.push_back({read16(&bytes[i]), read16(&bytes[i + 2])});
    code_ = huffman_code::FromTable(table);
    return code_.has_value();
}

std::optional<int64_t> riff_record_reader::next() const
{
    return header_.next == 0 ? std::nullopt : std::optional(start_ + header_.next);
}

bool riff_record_reader::SeekChannel(int slot)
{
    if (!has_pixels())
        return false;
    stream_.clear();
    uint32_t offset = 0;
    int kind = header_.kind;
    if (slot < slots_in_header) {
        offset = header_.channels[size_t(slot)];
    } else if (header_.version >= version_with_channel_table && header_.channel_table != 0) {
        uint8_t entry[8];
        stream_.seekg(start_ + header_.channel_table + int64_t(slot) * 8);
        if (!ReadBytes(entry, sizeof entry))
            return false;
        kind = read16(entry);
        offset = read32(entry + 4);
    }
    if (offset < record_header::size || !is_known_kind(kind))
        return false;
    kind_ = pixel_kind(kind);
    row_ = 0;
    differences_.emplace(header_.width, kind_);
    bytes_.resize(size_t(differences_->row_bytes()));
    stream_.seekg(start_ + offset);
    return true;
}

void riff_record_reader::MapLevels(std::vector<uint8_t>& row) const
{
    for (uint8_t& value : row) {
        if (kind_ == pixel_kind::grey)
            value = uint8_t(header_.levels - 1 - value);
        if (!level_map_.empty())
            value = level_map_[value];
    }
}

row_result riff_record_reader::ReadRow(void* pixels)
{
    if (!differences_ || row_ >= header_.height)
        return row_result::no_more;
    row_++;
    const bool four_bytes = bytes_per_pixel(kind_) == 4;
    std::vector<uint8_t> levels;
    void* target = four_bytes ? pixels : nullptr;
    if (!four_bytes) {
        levels.resize(bytes_.size());
        target = levels.data();
    }
    if (header_.flags & record_flag::uncompressed) {
        if (!ReadBytes(bytes_.data(), bytes_.size()))
            return row_result::stream_failed;
        if (!four_bytes)
            levels = bytes_;
        for (size_t i = 0; four_bytes && pixels && i < bytes_.size(); i += 4)
            static_cast<uint32_t*>(pixels)[i / 4] = read32(&bytes_[i]);
    } else {
        uint8_t row_header[4];
        if (!ReadBytes(row_header, sizeof row_header))
            return row_result::stream_failed;
        const int length = read16(row_header + 2);
        if (length < (bytes_.size() == 1 ? 4 : 6) || length > largest_coded_row(differences_->row_bytes()))
            return row_result::damaged;
        coded_.resize(size_t(length));
        std::copy_n(row_header, sizeof row_header, coded_.begin());
        if (length > 4 && !ReadBytes(&coded_[4], size_t(length) - 4))
            return row_result::stream_failed;
        if (!decode_row(*code_, coded_, bytes_))
            return row_result::damaged;
        differences_->ToPixels(bytes_, target);
    }
    if (four_bytes || !pixels || kind_ == pixel_kind::level_quads)
        return row_result::delivered;
    if (kind_ == pixel_kind::grey || !level_map_.empty())
        MapLevels(levels);
    if (kind_ == pixel_kind::mask)
        std::copy(levels.begin(), levels.end(), static_cast<uint8_t*>(pixels));
    else
        for (size_t i = 0; i < levels.size(); i++)
            static_cast<uint32_t*>(pixels)[i] = 0xFF000000 | levels[i] * 0x010101u;
    return row_result::delivered;
}

std::vector<uint8_t> riff_record_reader::ReadResource(OSType type, int16_t id, int64_t* position)
{
    constexpr int entry_header = 18;
    stream_.clear();
    std::vector<uint8_t> data;
    int64_t place = start_ + header_.resources;
    while (header_.resources != 0 && place + entry_header <= end_) {
        uint8_t entry[entry_header];
        stream_.seekg(place);
        if (!ReadBytes(entry, sizeof entry))
            break;
        const uint32_t length = read32(entry);
        const int64_t start = place + read16(entry + 10);
        const uint32_t size = read32(entry + 12);
        if (length < entry_header || start + size > end_ || size > INT32_MAX)
            break;
        if (read32(entry + 4) == type && int16_t(read16(entry + 8)) == id) {
            stream_.seekg(start);
            data.resize(size);
            if (!ReadBytes(data.data(), size))
                data.clear();
            swap_resource_bytes(ByteOrderChange::ToNative, type, int32_t(data.size()), data.data());
            if (position)
                *position = start;
            break;
        }
        place += length;
    }
    stream_.clear();
    return data;
}
