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

class PixelRows
{
public:
    PixelRows(const RiffRecordWriter::RowSource& read_row, int width, PixelKind kind)
        : m_read_row(read_row), m_pixels(size_t(width)), m_above(m_pixels), m_differences(width, kind)
    {
    }

    int row_bytes() const { return m_differences.row_bytes(); }

    // The first one may be any row. Nothing when the row is like the one above it, as in most of a layer.
    std::optional<std::span<const uint8_t>> Differences(int row)
    {
        if (row > 0 && row != m_next) {
            m_read_row(row - 1, m_pixels.data());
            m_knows_above = false;
        }
        m_next = row + 1;
        m_pixels.swap(m_above);
        m_read_row(row, m_pixels.data());
        if (row > 0 && std::memcmp(m_pixels.data(), m_above.data(), size_t(row_bytes())) == 0)
            return {};
        if (row > 0 && !m_knows_above)
            m_differences.FromPixels(m_above.data());
        m_knows_above = true;
        return m_differences.FromPixels(m_pixels.data());
    }

private:
    const RiffRecordWriter::RowSource& m_read_row;
    std::vector<uint32_t> m_pixels, m_above;
    RowDifferences m_differences;
    bool m_knows_above = false; // the differences have seen that row, or one like it
    int m_next = 0;
};

void count_bytes(std::span<const uint8_t> bytes, HuffmanCode::Histogram& counts)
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

RiffRecordWriter::RiffRecordWriter(std::ostream& stream, const RecordHeader& header, int slots)
    : m_stream(stream), m_header(header), m_start(stream.tellp()), m_slots(size_t(slots))
{
    if (m_header.width > widest_coded_row)
        m_header.flags |= record_flag::uncompressed;
    m_compressed = !(m_header.flags & record_flag::uncompressed);
    const uint32_t levels = m_header.flags & record_flag::no_levels ? 0 : level_count;
    m_header.channel_table = RecordHeader::size + levels;
    m_header.channels[0] = m_header.channel_table + uint32_t(slots) * 8;
    WriteBytes(store_header(m_header));
    for (uint32_t level = 0; level < levels; level++)
        m_stream.put(char(level));
    if (!m_compressed)
        WriteBytes(std::vector<uint8_t>(size_t(slots) * 8));
}

void RiffRecordWriter::WriteBytes(std::span<const uint8_t> bytes)
{
    m_stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

int64_t RiffRecordWriter::Offset() const
{
    return int64_t(m_stream.tellp()) - m_start;
}

void RiffRecordWriter::PadToEven()
{
    if (Offset() % 2)
        m_stream.put(0);
}

// Few enough that whoever waits for a pause between them does not feel it.
int RiffRecordWriter::RowsAtOnce() const
{
    constexpr int pixels_at_once = 1 << 19;
    return std::max(pixels_at_once / std::max<int>(m_header.width, 1) / rows_in_band, 2) * rows_in_band;
}

// Of one in `part` rows.
HuffmanCode::Histogram RiffRecordWriter::CountBytes(const RowSource& read_row, const RowProgress& after_some,
                                                    int part) const
{
    HuffmanCode::Histogram counts = {};
    for (int start = 0; start < m_header.height; start += RowsAtOnce()) {
        const int end = std::min(start + RowsAtOnce(), int(m_header.height));
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int first = start; first < end; first += rows_in_band * part)
            errors.Try([&] {
                HuffmanCode::Histogram found = {};
                PixelRows rows(read_row, m_header.width, PixelKind::colour);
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

void RiffRecordWriter::BuildCodeTable(const RowSource& read_row, const RowProgress& after_some, const RowOrigin& from)
{
    if (!m_compressed)
        return;
    if (!m_kept && !m_is_quick) {
        m_code = HuffmanCode(CountBytes(read_row, after_some, 1));
    } else if (const HuffmanCode* const kept = m_kept ? m_kept->FindCode(*from.pixels) : nullptr) {
        m_code = *kept;
    } else {
        // It will serve for what is painted later, too: every byte gets a code.
        constexpr int part = 8;
        HuffmanCode::Histogram counts = CountBytes(read_row, after_some, part);
        for (uint64_t& count : counts)
            count++;
        m_code = HuffmanCode(counts);
        if (m_kept)
            m_kept->KeepCode(*from.pixels, *m_code);
    }

    BigEndianWriter table;
    for (const std::array<uint16_t, 2>& entry : m_code->table()) {
        table.Add(entry[0]);
        table.Add(entry[1]);
    }
    WriteBytes(table.bytes());
    m_header.table_entries = int16_t(m_code->table().size());
    m_header.channel_table += uint32_t(m_code->table().size()) * 4;
    m_header.channels[0] = m_header.channel_table + uint32_t(m_slots.size()) * 8;
    WriteBytes(std::vector<uint8_t>(m_slots.size() * 8));
}

void RiffRecordWriter::BeginChannel(PixelKind kind, int slot)
{
    PadToEven();
    const auto offset = uint32_t(Offset());
    if (slot < slots_in_header)
        m_header.channels[size_t(slot)] = offset;
    if (size_t(slot) < m_slots.size())
        m_slots[size_t(slot)] = {int16_t(kind), offset};
}

void RiffRecordWriter::EncodeRows(const RowSource& read_row, PixelKind kind, int first, int end,
                                  std::vector<uint8_t>& coded) const
{
    if (m_compressed) {
        coded.clear();
        PixelRows rows(read_row, m_header.width, kind);
        for (int row = first; row < end; row++)
            if (const auto differences = rows.Differences(row))
                encode_row(*m_code, *differences, coded);
            else
                coded.insert(coded.end(), m_repeated.begin(), m_repeated.end());
        return;
    }
    const size_t row_bytes = size_t(m_header.width) * size_t(bytes_per_pixel(kind));
    coded.resize(row_bytes * size_t(end - first));
    for (int row = first; row < end; row++)
        read_row(row, &coded[row_bytes * size_t(row - first)]);
    if (bytes_per_pixel(kind) == 4) {
        auto* const words = reinterpret_cast<uint32_t*>(coded.data());
        std::transform(words, words + coded.size() / 4, words, [](uint32_t word) { return __builtin_bswap32(word); });
    }
}

void RiffRecordWriter::WriteChannel(PixelKind kind, int slot, const RowSource& read_row, const RowProgress& after_some,
                                    const RowOrigin& from)
{
    BeginChannel(kind, slot);
    m_repeated.clear();
    if (m_compressed && m_header.width > 0)
        encode_row(*m_code, std::vector<uint8_t>(size_t(m_header.width) * size_t(bytes_per_pixel(kind))), m_repeated);
    std::vector<std::vector<uint8_t>> bands(size_t(RowsAtOnce() / rows_in_band));
    for (int start = 0; start < m_header.height; start += RowsAtOnce()) {
        const int end = std::min(start + RowsAtOnce(), int(m_header.height));
        const KeptRowStore::Part part = {from.pixels,      kind,  from.top, from.left, m_header.width,
                                         from.is_inverted, start, end};
        const bool is_kept = m_kept && m_compressed;
        if (is_kept && m_kept->Write(part, m_stream)) {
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
            m_kept->Keep(part, period, std::span(bands).first(size_t(count)), m_stream);
        after_some(end - start);
    }
}

void RiffRecordWriter::WriteResource(OSType type, int16_t id, const std::string& name, std::span<const uint8_t> data)
{
    constexpr size_t longest_name = 255;
    constexpr uint32_t entry_header = 18;
    PadToEven();
    if (!m_has_resources)
        m_header.resources = uint32_t(Offset());
    m_has_resources = true;

    std::vector<uint8_t> name_field;
    if (!name.empty()) {
        const std::string cut = name.substr(0, longest_name);
        name_field.push_back(uint8_t(cut.size()));
        name_field.insert(name_field.end(), cut.begin(), cut.end());
        name_field.resize(name_field.size() + name_field.size() % 2);
    }
    const auto name_size = uint32_t(name_field.size());
    const auto size = uint32_t(data.size());
    BigEndianWriter entry;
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

bool RiffRecordWriter::Finish(bool has_next)
{
    if (m_has_resources)
        WriteBytes(std::array<uint8_t, 4>{});
    PadToEven();
    const int64_t length = Offset();
    if (length > UINT32_MAX) // offsets do not reach further
        m_stream.setstate(std::ios::badbit);
    if (!m_stream)
        return false;
    m_header.next = has_next ? uint32_t(length) : 0;
    m_stream.seekp(m_start);
    WriteBytes(store_header(m_header));
    if (m_slots.size() > slots_in_header) {
        BigEndianWriter table;
        for (const ChannelEntry& slot : m_slots) {
            table.Add(slot.kind);
            table.Add(int16_t(0));
            table.Add(slot.offset);
        }
        m_stream.seekp(m_start + m_header.channel_table);
        WriteBytes(table.bytes());
    }
    m_stream.seekp(m_start + length);
    return bool(m_stream);
}
