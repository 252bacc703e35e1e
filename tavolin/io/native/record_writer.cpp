#include "tavolin/io/native/record_writer.h"

#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_byte_order.h"

#include <algorithm>
#include <array>
#include <ostream>

namespace
{

constexpr int slots_in_header = 3;
constexpr int level_count = 256;

// Rows that are too long for the lengths of coded ones are stored as they are.
constexpr int widest_coded_row = (0xFFFF - 4) / 4;

} // namespace

riff_record_writer::riff_record_writer(std::ostream& stream, const record_header& header, int slots)
    : stream_(stream), header_(header), start_(stream.tellp()), slots_(size_t(slots))
{
    if (header_.width > widest_coded_row)
        header_.flags |= record_flag::uncompressed;
    compressed_ = !(header_.flags & record_flag::uncompressed);
    const uint32_t levels = header_.flags & record_flag::no_levels ? 0 : level_count;
    header_.channel_table = record_header::size + levels;
    header_.channels[0] = header_.channel_table + uint32_t(slots) * 8;
    WriteBytes(store_header(header_));
    for (uint32_t level = 0; level < levels; level++)
        stream_.put(char(level));
    if (!compressed_)
        WriteBytes(std::vector<uint8_t>(size_t(slots) * 8));
}

void riff_record_writer::WriteBytes(std::span<const uint8_t> bytes)
{
    stream_.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

int64_t riff_record_writer::Offset() const
{
    return int64_t(stream_.tellp()) - start_;
}

void riff_record_writer::PadToEven()
{
    if (Offset() % 2)
        stream_.put(0);
}

void riff_record_writer::BuildCodeTable(const row_source& read_row)
{
    if (!compressed_)
        return;
    huffman_code::histogram counts = {};
    std::vector<uint32_t> pixels(size_t(header_.width));
    row_differences differences(header_.width, pixel_kind::colour);
    for (int row = 0; row < header_.height; row++) {
        read_row(row, pixels.data());
        // Neighbours are often equal; counted apart, they do not wait for each other.
        std::array<std::array<uint32_t, 256>, 4> parts = {};
        const std::span<const uint8_t> bytes = differences.FromPixels(pixels.data());
        for (size_t i = 0; i < bytes.size(); i++)
            parts[i % 4][bytes[i]]++;
        for (const auto& part : parts)
            for (size_t i = 0; i < counts.size(); i++)
                counts[i] += part[i];
    }
    code_ = huffman_code(counts);

    big_endian_writer table;
    for (const std::array<uint16_t, 2>& entry : code_->table()) {
        table.Add(entry[0]);
        table.Add(entry[1]);
    }
    WriteBytes(table.bytes());
    header_.table_entries = int16_t(code_->table().size());
    header_.channel_table += uint32_t(code_->table().size()) * 4;
    header_.channels[0] = header_.channel_table + uint32_t(slots_.size()) * 8;
    WriteBytes(std::vector<uint8_t>(slots_.size() * 8));
}

void riff_record_writer::BeginChannel(pixel_kind kind, int slot)
{
    PadToEven();
    const auto offset = uint32_t(Offset());
    if (slot < slots_in_header)
        header_.channels[size_t(slot)] = offset;
    if (size_t(slot) < slots_.size())
        slots_[size_t(slot)] = {int16_t(kind), offset};
    kind_ = kind;
    differences_.emplace(header_.width, kind);
}

void riff_record_writer::WriteRow(const void* pixels)
{
    if (compressed_) {
        encode_row(*code_, differences_->FromPixels(pixels), coded_);
    } else if (bytes_per_pixel(kind_) == 1) {
        const auto* bytes = static_cast<const uint8_t*>(pixels);
        coded_.assign(bytes, bytes + header_.width);
    } else {
        coded_.resize(size_t(header_.width) * 4);
        for (size_t i = 0; i < size_t(header_.width); i++) {
            const uint32_t pixel = __builtin_bswap32(static_cast<const uint32_t*>(pixels)[i]);
            std::copy_n(reinterpret_cast<const uint8_t*>(&pixel), 4, &coded_[i * 4]);
        }
    }
    WriteBytes(coded_);
}

void riff_record_writer::WriteResource(OSType type, int16_t id, const std::string& name, std::span<const uint8_t> data)
{
    constexpr size_t longest_name = 255;
    constexpr uint32_t entry_header = 18;
    PadToEven();
    if (!has_resources_)
        header_.resources = uint32_t(Offset());
    has_resources_ = true;

    std::vector<uint8_t> name_field;
    if (!name.empty()) {
        const std::string cut = name.substr(0, longest_name);
        name_field.push_back(uint8_t(cut.size()));
        name_field.insert(name_field.end(), cut.begin(), cut.end());
        name_field.resize(name_field.size() + name_field.size() % 2);
    }
    const auto name_size = uint32_t(name_field.size());
    const auto size = uint32_t(data.size());
    big_endian_writer entry;
    entry.Add(entry_header + name_size + size + size % 2);
    entry.Add(type);
    entry.Add(id);
    entry.Add(uint16_t(entry_header + name_size));
    entry.Add(size);
    entry.Add(uint16_t(name_size));
    WriteBytes(entry.bytes());
    WriteBytes(name_field);
    std::vector<uint8_t> stored(data.begin(), data.end());
    swap_resource_bytes(ByteOrderChange::ToFile, type, int32_t(size), stored.data());
    stored.resize(size + size % 2);
    WriteBytes(stored);
}

bool riff_record_writer::Finish(bool has_next)
{
    if (has_resources_)
        WriteBytes(std::array<uint8_t, 4>{});
    PadToEven();
    const int64_t length = Offset();
    if (length > UINT32_MAX) // offsets do not reach further
        stream_.setstate(std::ios::badbit);
    if (!stream_)
        return false;
    header_.next = has_next ? uint32_t(length) : 0;
    stream_.seekp(start_);
    WriteBytes(store_header(header_));
    if (slots_.size() > slots_in_header) {
        big_endian_writer table;
        for (const channel_entry& slot : slots_) {
            table.Add(slot.kind);
            table.Add(int16_t(0));
            table.Add(slot.offset);
        }
        stream_.seekp(start_ + header_.channel_table);
        WriteBytes(table.bytes());
    }
    stream_.seekp(start_ + length);
    return bool(stream_);
}
