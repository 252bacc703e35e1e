#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/io/native/row_coding.h"

#include <functional>
#include <iosfwd>
#include <memory>
#include <optional>
#include <vector>

enum class RowResult { delivered, no_more, damaged, stream_failed };

// Reads one record of a native document. What its offsets say is believed only as far as the stream goes.
class RiffRecordReader
{
public:
    // Null when there is no sound record at `start`.
    static std::unique_ptr<RiffRecordReader> Open(std::istream& stream, int64_t start);

    const RecordHeader& header() const { return m_header; }
    int64_t start() const { return m_start; }
    std::optional<int64_t> next() const; // where the next record starts, which may lie behind a damaged file
    bool has_pixels() const
    {
        return m_header.height > 0 && m_header.width > 0 && !(m_header.flags & record_flag::shape);
    }

    // Slots from 0. False: the record does not have it. Where the file ends before it, its rows cannot be read.
    bool SeekChannel(int slot);
    PixelKind kind() const { return m_kind; }

    // Words for kinds with four bytes a pixel and for grey, bytes for masks. Null: the row is passed over.
    RowResult ReadRow(void* pixels);

    // All rows that are left; the result is that of the first that cannot be read. `store` is called on several
    // threads, in any order, `after_some` between them, on the caller's; both may throw.
    using RowStore = std::function<void(int row, void* pixels)>;
    RowResult ReadRows(const RowStore& store, const std::function<void()>& after_some);

    // In the machine's byte order; empty when there is none.
    std::vector<uint8_t> ReadResource(OSType type, int16_t id = 0, int64_t* position = nullptr);

    std::istream& stream() { return m_stream; }

private:
    explicit RiffRecordReader(std::istream& stream) : m_stream(stream) {}

    bool ReadTables();
    bool ReadBytes(void* bytes, size_t count);
    RowResult ReadCoded(std::vector<uint8_t>& coded);
    bool Decode(std::vector<uint8_t>& coded, std::vector<uint8_t>& bytes) const; // may use the coded ones up
    void AddRowAbove(std::span<uint8_t> bytes, std::span<const uint8_t> above) const;
    void ToPixels(std::vector<uint8_t>& bytes, void* pixels) const;
    void MapLevels(std::vector<uint8_t>& row) const;

    std::istream& m_stream;
    int64_t m_start = 0;
    int64_t m_end = 0; // of the stream
    RecordHeader m_header;
    std::vector<uint8_t> m_level_map; // empty: levels stay as they are
    std::optional<HuffmanCode> m_code;
    PixelKind m_kind = PixelKind::colour;
    int m_row = 0;
    size_t m_row_bytes = 0; // 0: no channel
    std::vector<uint8_t> m_coded;
    std::vector<uint8_t> m_bytes;
    std::vector<uint8_t> m_above; // the row before, without its differences from the one above; empty at the first
};
