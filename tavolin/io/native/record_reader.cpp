#include "tavolin/io/native/record_reader.h"

#include "nxcore/memory/thread_errors.h"
#include "tavolin/base/toolbox/resource_byte_order.h"

#include <algorithm>
#include <istream>

namespace
{

constexpr int slots_in_header = 3;
constexpr int wanted_levels = 256;
constexpr int longest_table = 511;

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
    if (header.version >> 16 != version_plain >> 16 || header.height < 0 || header.width < 0)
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
    row_bytes_ = size_t(header_.width) * size_t(bytes_per_pixel(kind_));
    above_.clear();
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

// The bytes of one row, as the file has them.
row_result riff_record_reader::ReadCoded(std::vector<uint8_t>& coded)
{
    if (header_.flags & record_flag::uncompressed) {
        coded.resize(row_bytes_);
        return ReadBytes(coded.data(), coded.size()) ? row_result::delivered : row_result::stream_failed;
    }
    uint8_t row_header[4];
    if (!ReadBytes(row_header, sizeof row_header))
        return row_result::stream_failed;
    const int length = read16(row_header + 2);
    if (length < (row_bytes_ == 1 ? 4 : 6) || length > largest_coded_row(int(row_bytes_)))
        return row_result::damaged;
    coded.resize(size_t(length));
    std::copy_n(row_header, sizeof row_header, coded.begin());
    return length == 4 || ReadBytes(&coded[4], size_t(length) - 4) ? row_result::delivered : row_result::stream_failed;
}

bool riff_record_reader::Decode(std::vector<uint8_t>& coded, std::vector<uint8_t>& bytes) const
{
    if (header_.flags & record_flag::uncompressed) {
        bytes.swap(coded);
        return true;
    }
    bytes.resize(row_bytes_);
    return decode_row(*code_, coded, bytes);
}

void riff_record_reader::AddRowAbove(std::span<uint8_t> bytes, std::span<const uint8_t> above) const
{
    if (!above.empty() && !(header_.flags & record_flag::uncompressed))
        add_row_above(bytes, above.data());
}

// Uses the bytes up.
void riff_record_reader::ToPixels(std::vector<uint8_t>& bytes, void* pixels) const
{
    const bool is_plain = header_.flags & record_flag::uncompressed;
    if (bytes_per_pixel(kind_) == 4) {
        auto* const words = static_cast<uint32_t*>(pixels);
        for (size_t i = 0; is_plain && i < bytes.size(); i += 4)
            words[i / 4] = read32(&bytes[i]);
        if (!is_plain)
            pixels_from_differences(bytes, kind_, pixels);
        return;
    }
    if (!is_plain)
        pixels_from_differences(bytes, kind_, bytes.data());
    if (kind_ == pixel_kind::level_quads)
        return;
    if (kind_ == pixel_kind::grey || !level_map_.empty())
        MapLevels(bytes);
    if (kind_ == pixel_kind::mask)
        std::ranges::copy(bytes, static_cast<uint8_t*>(pixels));
    else
        std::ranges::transform(bytes, static_cast<uint32_t*>(pixels),
                               [](uint8_t level) { return 0xFF000000 | level * 0x010101u; });
}

row_result riff_record_reader::ReadRow(void* pixels)
{
    if (row_bytes_ == 0 || row_ >= header_.height)
        return row_result::no_more;
    row_++;
    if (const row_result result = ReadCoded(coded_); result != row_result::delivered)
        return result;
    if (!Decode(coded_, bytes_))
        return row_result::damaged;
    AddRowAbove(bytes_, above_);
    if (!(header_.flags & record_flag::uncompressed))
        above_ = bytes_;
    if (pixels)
        ToPixels(bytes_, pixels);
    return row_result::delivered;
}

row_result riff_record_reader::ReadRows(const row_store& store, const std::function<void()>& after_some)
{
    constexpr int pixels_at_once = 1 << 19;
    constexpr size_t bytes_at_once = 4096; // of each row, where one builds on the other
    if (row_bytes_ == 0)
        return row_result::no_more;
    struct coded_row {
        std::vector<uint8_t> coded, bytes;
        bool is_sound;
    };
    std::vector<coded_row> rows(size_t(std::clamp(pixels_at_once / header_.width, 16, int(header_.height))));
    row_result result = row_result::delivered;
    while (row_ < header_.height && result == row_result::delivered) {
        const int first = row_;
        size_t count = 0;
        while (count < rows.size() && row_ < header_.height && result == row_result::delivered) {
            row_++;
            result = ReadCoded(rows[count].coded);
            count += result == row_result::delivered;
        }
        ThreadErrors errors;
#pragma omp parallel
        {
#pragma omp for schedule(dynamic, 4)
            for (size_t i = 0; i < count; i++)
                errors.Try([&] { rows[i].is_sound = Decode(rows[i].coded, rows[i].bytes); });
#pragma omp for schedule(static)
            for (size_t start = 0; start < row_bytes_; start += bytes_at_once)
                errors.Try([&] {
                    const size_t length = std::min(bytes_at_once, row_bytes_ - start);
                    for (size_t i = 0; i < count; i++) {
                        const std::span<const uint8_t> above = i > 0 ? rows[i - 1].bytes : above_;
                        AddRowAbove(std::span(rows[i].bytes).subspan(start, length),
                                    above.empty() ? above : above.subspan(start, length));
                    }
                });
        }
        errors.Rethrow();
        const auto damaged = std::find_if(rows.begin(), rows.begin() + ptrdiff_t(count),
                                          [](const coded_row& row) { return !row.is_sound; });
        if (damaged != rows.begin() + ptrdiff_t(count)) {
            count = size_t(damaged - rows.begin());
            result = row_result::damaged;
        }
        if (count > 0 && !(header_.flags & record_flag::uncompressed))
            above_ = rows[count - 1].bytes;
#pragma omp parallel
        {
            std::vector<uint32_t> pixels;
            errors.Try([&] { pixels.resize(size_t(header_.width)); });
#pragma omp for schedule(dynamic, 4)
            for (size_t i = 0; i < count; i++)
                errors.Try([&] {
                    ToPixels(rows[i].bytes, pixels.data());
                    store(first + int(i), pixels.data());
                });
        }
        errors.Rethrow();
        if (result == row_result::delivered)
            after_some();
    }
    return result;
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
