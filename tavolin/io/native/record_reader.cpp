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
    for (const PixelKind known : {PixelKind::grey, PixelKind::level_quads, PixelKind::quads, PixelKind::colour,
                                  PixelKind::mask, PixelKind::depth})
        if (kind == int(known))
            return true;
    return false;
}

} // namespace

std::unique_ptr<RiffRecordReader> RiffRecordReader::Open(std::istream& stream, int64_t start)
{
    std::unique_ptr<RiffRecordReader> reader(new RiffRecordReader(stream));
    stream.clear();
    stream.seekg(0, std::ios::end);
    reader->m_end = stream.tellg();
    reader->m_start = start;
    std::array<uint8_t, RecordHeader::size> bytes;
    stream.seekg(start);
    if (!reader->ReadBytes(bytes.data(), bytes.size()))
        return nullptr;
    reader->m_header = load_header(bytes);
    const RecordHeader& header = reader->m_header;
    if (header.version >> 16 != version_plain >> 16 || header.height < 0 || header.width < 0)
        return nullptr;
    return !reader->has_pixels() || reader->ReadTables() ? std::move(reader) : nullptr;
}

bool RiffRecordReader::ReadBytes(void* bytes, size_t count)
{
    return bool(m_stream.read(static_cast<char*>(bytes), std::streamsize(count)));
}

bool RiffRecordReader::ReadTables()
{
    if (!is_known_kind(m_header.kind) || m_header.levels < 2 || m_header.table_entries > longest_table)
        return false;
    m_kind = PixelKind(m_header.kind);
    if (!(m_header.flags & record_flag::no_levels))
        m_stream.seekg(m_header.levels * (m_kind == PixelKind::level_quads ? 4 : 1), std::ios::cur);
    for (int level = 0; m_header.levels != wanted_levels && level < 256; level++)
        m_level_map.push_back(uint8_t(std::min((wanted_levels - 1) * level / (m_header.levels - 1), 255)));
    if (m_header.table_entries <= 0) {
        m_code.emplace();
        return bool(m_stream);
    }
    std::vector<uint8_t> bytes(size_t(m_header.table_entries) * 4);
    if (!ReadBytes(bytes.data(), bytes.size()))
        return false;
    std::vector<std::array<uint16_t, 2>> table;
    for (size_t i = 0; i < bytes.size(); i += 4)
        table.push_back({read16(&bytes[i]), read16(&bytes[i + 2])});
    m_code = HuffmanCode::FromTable(table);
    return m_code.has_value();
}

std::optional<int64_t> RiffRecordReader::next() const
{
    return m_header.next == 0 ? std::nullopt : std::optional(m_start + m_header.next);
}

bool RiffRecordReader::SeekChannel(int slot)
{
    if (!has_pixels())
        return false;
    m_stream.clear();
    uint32_t offset = 0;
    int kind = m_header.kind;
    if (slot < slots_in_header) {
        offset = m_header.channels[size_t(slot)];
    } else if (m_header.version >= version_with_channel_table && m_header.channel_table != 0) {
        uint8_t entry[8];
        m_stream.seekg(m_start + m_header.channel_table + int64_t(slot) * 8);
        if (!ReadBytes(entry, sizeof entry))
            return false;
        kind = read16(entry);
        offset = read32(entry + 4);
    }
    if (offset < RecordHeader::size || !is_known_kind(kind))
        return false;
    m_kind = PixelKind(kind);
    m_row = 0;
    m_row_bytes = size_t(m_header.width) * size_t(bytes_per_pixel(m_kind));
    m_above.clear();
    m_stream.seekg(m_start + offset);
    return true;
}

void RiffRecordReader::MapLevels(std::vector<uint8_t>& row) const
{
    for (uint8_t& value : row) {
        if (m_kind == PixelKind::grey)
            value = uint8_t(m_header.levels - 1 - value);
        if (!m_level_map.empty())
            value = m_level_map[value];
    }
}

// The bytes of one row, as the file has them.
RowResult RiffRecordReader::ReadCoded(std::vector<uint8_t>& coded)
{
    if (m_header.flags & record_flag::uncompressed) {
        coded.resize(m_row_bytes);
        return ReadBytes(coded.data(), coded.size()) ? RowResult::delivered : RowResult::stream_failed;
    }
    uint8_t row_header[4];
    if (!ReadBytes(row_header, sizeof row_header))
        return RowResult::stream_failed;
    const int length = read16(row_header + 2);
    if (length < (m_row_bytes == 1 ? 4 : 6) || length > largest_coded_row(int(m_row_bytes)))
        return RowResult::damaged;
    coded.resize(size_t(length));
    std::copy_n(row_header, sizeof row_header, coded.begin());
    return length == 4 || ReadBytes(&coded[4], size_t(length) - 4) ? RowResult::delivered : RowResult::stream_failed;
}

bool RiffRecordReader::Decode(std::vector<uint8_t>& coded, std::vector<uint8_t>& bytes) const
{
    if (m_header.flags & record_flag::uncompressed) {
        bytes.swap(coded);
        return true;
    }
    bytes.resize(m_row_bytes);
    return decode_row(*m_code, coded, bytes);
}

void RiffRecordReader::AddRowAbove(std::span<uint8_t> bytes, std::span<const uint8_t> above) const
{
    if (!above.empty() && !(m_header.flags & record_flag::uncompressed))
        add_row_above(bytes, above.data());
}

// Uses the bytes up.
void RiffRecordReader::ToPixels(std::vector<uint8_t>& bytes, void* pixels) const
{
    const bool is_plain = m_header.flags & record_flag::uncompressed;
    if (bytes_per_pixel(m_kind) == 4) {
        auto* const words = static_cast<uint32_t*>(pixels);
        for (size_t i = 0; is_plain && i < bytes.size(); i += 4)
            words[i / 4] = read32(&bytes[i]);
        if (!is_plain)
            pixels_from_differences(bytes, m_kind, pixels);
        return;
    }
    if (!is_plain)
        pixels_from_differences(bytes, m_kind, bytes.data());
    if (m_kind == PixelKind::level_quads)
        return;
    if (m_kind == PixelKind::grey || !m_level_map.empty())
        MapLevels(bytes);
    if (m_kind == PixelKind::mask)
        std::ranges::copy(bytes, static_cast<uint8_t*>(pixels));
    else
        std::ranges::transform(bytes, static_cast<uint32_t*>(pixels),
                               [](uint8_t level) { return 0xFF000000 | level * 0x010101u; });
}

RowResult RiffRecordReader::ReadRow(void* pixels)
{
    if (m_row_bytes == 0 || m_row >= m_header.height)
        return RowResult::no_more;
    m_row++;
    if (const RowResult result = ReadCoded(m_coded); result != RowResult::delivered)
        return result;
    if (!Decode(m_coded, m_bytes))
        return RowResult::damaged;
    AddRowAbove(m_bytes, m_above);
    if (!(m_header.flags & record_flag::uncompressed))
        m_above = m_bytes;
    if (pixels)
        ToPixels(m_bytes, pixels);
    return RowResult::delivered;
}

RowResult RiffRecordReader::ReadRows(const RowStore& store, const std::function<void()>& after_some)
{
    constexpr int pixels_at_once = 1 << 19;
    constexpr size_t bytes_at_once = 4096; // of each row, where one builds on the other
    if (m_row_bytes == 0)
        return RowResult::no_more;
    struct CodedRow {
        std::vector<uint8_t> coded, bytes;
        bool is_sound;
    };
    std::vector<CodedRow> rows(size_t(std::clamp(pixels_at_once / m_header.width, 16, int(m_header.height))));
    RowResult result = RowResult::delivered;
    while (m_row < m_header.height && result == RowResult::delivered) {
        const int first = m_row;
        size_t count = 0;
        while (count < rows.size() && m_row < m_header.height && result == RowResult::delivered) {
            m_row++;
            result = ReadCoded(rows[count].coded);
            count += result == RowResult::delivered;
        }
        ThreadErrors errors;
#pragma omp parallel
        {
#pragma omp for schedule(dynamic, 4)
            for (size_t i = 0; i < count; i++)
                errors.Try([&] { rows[i].is_sound = Decode(rows[i].coded, rows[i].bytes); });
#pragma omp for schedule(static)
            for (size_t start = 0; start < m_row_bytes; start += bytes_at_once)
                errors.Try([&] {
                    const size_t length = std::min(bytes_at_once, m_row_bytes - start);
                    for (size_t i = 0; i < count; i++) {
                        const std::span<const uint8_t> above = i > 0 ? rows[i - 1].bytes : m_above;
                        AddRowAbove(std::span(rows[i].bytes).subspan(start, length),
                                    above.empty() ? above : above.subspan(start, length));
                    }
                });
        }
        errors.Rethrow();
        const auto damaged = std::find_if(rows.begin(), rows.begin() + ptrdiff_t(count),
                                          [](const CodedRow& row) { return !row.is_sound; });
        if (damaged != rows.begin() + ptrdiff_t(count)) {
            count = size_t(damaged - rows.begin());
            result = RowResult::damaged;
        }
        if (count > 0 && !(m_header.flags & record_flag::uncompressed))
            m_above = rows[count - 1].bytes;
#pragma omp parallel
        {
            std::vector<uint32_t> pixels;
            errors.Try([&] { pixels.resize(size_t(m_header.width)); });
#pragma omp for schedule(dynamic, 4)
            for (size_t i = 0; i < count; i++)
                errors.Try([&] {
                    ToPixels(rows[i].bytes, pixels.data());
                    store(first + int(i), pixels.data());
                });
        }
        errors.Rethrow();
        if (result == RowResult::delivered)
            after_some();
    }
    return result;
}

std::vector<uint8_t> RiffRecordReader::ReadResource(OSType type, int16_t id, int64_t* position)
{
    constexpr int entry_header = 18;
    m_stream.clear();
    std::vector<uint8_t> data;
    int64_t place = m_start + m_header.resources;
    while (m_header.resources != 0 && place + entry_header <= m_end) {
        uint8_t entry[entry_header];
        m_stream.seekg(place);
        if (!ReadBytes(entry, sizeof entry))
            break;
        const uint32_t length = read32(entry);
        const int64_t start = place + read16(entry + 10);
        const uint32_t size = read32(entry + 12);
        if (length < entry_header || start + size > m_end || size > INT32_MAX)
            break;
        if (read32(entry + 4) == type && int16_t(read16(entry + 8)) == id) {
            m_stream.seekg(start);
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
    m_stream.clear();
    return data;
}
