#include "tavolin/io/native/record_writer.h"

#include "nxcore/memory/thread_errors.h"
#include "riplib/tile.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/io/native/kept_rows.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <ostream>

namespace
{

constexpr int slots_in_header = 3;
constexpr int level_count = 256;

// Rows that are too long for the lengths of coded ones are stored as they are.
constexpr int widest_coded_row = (0xFFFF - 4) / 4;

// What a thread takes at a time. It needs the row above as well, since rows are stored as differences from it.
constexpr int rows_in_band = 8;

class pixel_rows
{
public:
    pixel_rows(const riff_record_writer::row_source& read_row, int width, pixel_kind kind)
        : read_row_(read_row), pixels_(size_t(width)), above_(pixels_), differences_(width, kind)
    {
    }

    int row_bytes() const { return differences_.row_bytes(); }

    // The first one may be any row. Nothing when the row is like the one above it, as in most of a layer.
    std::optional<std::span<const uint8_t>> Differences(int row)
    {
        if (row > 0 && row != next_) {
            read_row_(row - 1, pixels_.data());
            knows_above_ = false;
        }
        next_ = row + 1;
        pixels_.swap(above_);
        read_row_(row, pixels_.data());
        if (row > 0 && std::memcmp(pixels_.data(), above_.data(), size_t(row_bytes())) == 0)
            return {};
        if (row > 0 && !knows_above_)
            differences_.FromPixels(above_.data());
        knows_above_ = true;
        return differences_.FromPixels(pixels_.data());
    }

private:
    const riff_record_writer::row_source& read_row_;
    std::vector<uint32_t> pixels_, above_;
    row_differences differences_;
    bool knows_above_ = false; // the differences have seen that row, or one like it
    int next_ = 0;
};

void count_bytes(std::span<const uint8_t> bytes, huffman_code::histogram& counts)
{
    // Neighbours are often equal; counted apart, they do not wait for each other.
    std::array<std::array<uint32_t, 256>, 4> parts = {};
    for (size_t i = 0; i < bytes.size(); i++)
        parts[i % 4][bytes[i]]++;
    for (const auto& part : parts)
        for (size_t i = 0; i < counts.size(); i++)
            counts[i] += part[i];
}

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

// Few enough that whoever waits for a pause between them does not feel it.
int riff_record_writer::RowsAtOnce() const
{
    constexpr int pixels_at_once = 1 << 19;
    return std::max(pixels_at_once / std::max<int>(header_.width, 1) / rows_in_band, 2) * rows_in_band;
}

// Of one in `part` rows.
huffman_code::histogram riff_record_writer::CountBytes(const row_source& read_row, const row_progress& after_some,
                                                       int part) const
{
    huffman_code::histogram counts = {};
    for (int start = 0; start < header_.height; start += RowsAtOnce()) {
        const int end = std::min(start + RowsAtOnce(), int(header_.height));
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int first = start; first < end; first += rows_in_band * part)
            errors.Try([&] {
                huffman_code::histogram found = {};
                pixel_rows rows(read_row, header_.width, pixel_kind::colour);
                for (int row = first; row < std::min(first + rows_in_band, end); row++)
                    if (const auto differences = rows.Differences(row))
                        count_bytes(*differences, found);
                    else
                        found[0] += uint64_t(rows.row_bytes());
#pragma omp critical(count_bytes_of_rows)
                std::ranges::transform(counts, found, counts.begin(), std::plus());
            });
        errors.Rethrow();
        after_some(0);
    }
    return counts;
}

void riff_record_writer::BuildCodeTable(const row_source& read_row, const row_progress& after_some,
                                        const row_origin& from)
{
    if (!compressed_)
        return;
    if (!kept_ && !is_quick_) {
        code_ = huffman_code(CountBytes(read_row, after_some, 1));
    } else if (const huffman_code* const kept = kept_ ? kept_->FindCode(*from.pixels) : nullptr) {
        code_ = *kept;
    } else {
        // It will serve for what is painted later, too: every byte gets a code.
        constexpr int part = 8;
        huffman_code::histogram counts = CountBytes(read_row, after_some, part);
        for (uint64_t& count : counts)
            count++;
        code_ = huffman_code(counts);
        if (kept_)
            kept_->KeepCode(*from.pixels, *code_);
    }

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
}

void riff_record_writer::EncodeRows(const row_source& read_row, pixel_kind kind, int first, int end,
                                    std::vector<uint8_t>& coded) const
{
    if (compressed_) {
        coded.clear();
        pixel_rows rows(read_row, header_.width, kind);
        for (int row = first; row < end; row++)
            if (const auto differences = rows.Differences(row))
                encode_row(*code_, *differences, coded);
            else
                coded.insert(coded.end(), repeated_.begin(), repeated_.end());
        return;
    }
    const size_t row_bytes = size_t(header_.width) * size_t(bytes_per_pixel(kind));
    coded.resize(row_bytes * size_t(end - first));
    for (int row = first; row < end; row++)
        read_row(row, &coded[row_bytes * size_t(row - first)]);
    if (bytes_per_pixel(kind) == 4) {
        auto* const words = reinterpret_cast<uint32_t*>(coded.data());
        std::transform(words, words + coded.size() / 4, words, [](uint32_t word) { return __builtin_bswap32(word); });
    }
}

void riff_record_writer::WriteChannel(pixel_kind kind, int slot, const row_source& read_row,
                                      const row_progress& after_some, const row_origin& from)
{
    BeginChannel(kind, slot);
    repeated_.clear();
    if (compressed_ && header_.width > 0)
        encode_row(*code_, std::vector<uint8_t>(size_t(header_.width) * size_t(bytes_per_pixel(kind))), repeated_);
    std::vector<std::vector<uint8_t>> bands(size_t(RowsAtOnce() / rows_in_band));
    for (int start = 0; start < header_.height; start += RowsAtOnce()) {
        const int end = std::min(start + RowsAtOnce(), int(header_.height));
        const kept_rows::part part = {from.pixels,      kind,  from.top, from.left, header_.width,
                                      from.is_inverted, start, end};
        const bool is_kept = kept_ && compressed_;
        if (is_kept && kept_->Write(part, stream_)) {
            after_some(end - start);
            continue;
        }
        const uint64_t period = is_kept ? ITileControl::BeginPeriod() : 0;
        const int count = (end - start + rows_in_band - 1) / rows_in_band;
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int band = 0; band < count; band++)
            errors.Try([&] {
                const int first = start + band * rows_in_band;
                EncodeRows(read_row, kind, first, std::min(first + rows_in_band, end), bands[size_t(band)]);
            });
        errors.Rethrow();
        for (int band = 0; band < count; band++)
            WriteBytes(bands[size_t(band)]);
        if (is_kept)
            kept_->Keep(part, period, std::span(bands).first(size_t(count)), stream_);
        after_some(end - start);
    }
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
