#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/io/native/row_coding.h"

#include <functional>
#include <iosfwd>
#include <memory>
#include <optional>
#include <vector>

enum class row_result { delivered, no_more, damaged, stream_failed };

// Reads one record of a native document. What its offsets say is believed only as far as the stream goes.
class riff_record_reader
{
public:
    // Null when there is no sound record at `start`.
    static std::unique_ptr<riff_record_reader> Open(std::istream& stream, int64_t start);

    const record_header& header() const { return header_; }
    int64_t start() const { return start_; }
    std::optional<int64_t> next() const; // where the next record starts, which may lie behind a damaged file
    bool has_pixels() const { return header_.height > 0 && header_.width > 0 && !(header_.flags & record_flag::shape); }

    // Slots from 0. False: the record does not have it. Where the file ends before it, its rows cannot be read.
    bool SeekChannel(int slot);
    pixel_kind kind() const { return kind_; }

    // Words for kinds with four bytes a pixel and for grey, bytes for masks. Null: the row is passed over.
    row_result ReadRow(void* pixels);

    // All rows that are left; the result is that of the first that cannot be read. `store` is called on several
    // threads, in any order, `after_some` between them, on the caller's; both may throw.
    using row_store = std::function<void(int row, void* pixels)>;
    row_result ReadRows(const row_store& store, const std::function<void()>& after_some);

    // In the machine's byte order; empty when there is none.
    std::vector<uint8_t> ReadResource(OSType type, int16_t id = 0, int64_t* position = nullptr);

    std::istream& stream() { return stream_; }

private:
    explicit riff_record_reader(std::istream& stream) : stream_(stream) {}

    bool ReadTables();
    bool ReadBytes(void* bytes, size_t count);
    row_result ReadCoded(std::vector<uint8_t>& coded);
    bool Decode(std::vector<uint8_t>& coded, std::vector<uint8_t>& bytes) const; // may use the coded ones up
    void AddRowAbove(std::span<uint8_t> bytes, std::span<const uint8_t> above) const;
    void ToPixels(std::vector<uint8_t>& bytes, void* pixels) const;
    void MapLevels(std::vector<uint8_t>& row) const;

    std::istream& stream_;
    int64_t start_ = 0;
    int64_t end_ = 0; // of the stream
    record_header header_;
    std::vector<uint8_t> level_map_; // empty: levels stay as they are
    std::optional<huffman_code> code_;
    pixel_kind kind_ = pixel_kind::colour;
    int row_ = 0;
    size_t row_bytes_ = 0; // 0: no channel
    std::vector<uint8_t> coded_;
    std::vector<uint8_t> bytes_;
    std::vector<uint8_t> above_; // the row before, without its differences from the one above; empty at the first
};
