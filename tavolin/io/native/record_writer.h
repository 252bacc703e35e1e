#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/io/native/row_coding.h"

#include <functional>
#include <iosfwd>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Writes one record of a native document: the header, which the caller fills in, then channels of rows, then resources.
//
//     riff_record_writer writer(stream, header, slots);
//     writer.BuildCodeTable(rows);                        // unless the record is uncompressed
//     writer.BeginChannel(pixel_kind::colour, 0);
//     writer.WriteRow(pixels);                            // as many as the picture is high
//     writer.WriteResource('NOTE', 0, {}, bytes);
//     writer.Finish(true);                                // another record follows
class riff_record_writer
{
public:
    riff_record_writer(std::ostream& stream, const record_header& header, int slots);

    // The code of all rows follows from those of the first channel: read_row(row, pixels) gives them.
    using row_source = std::function<void(int row, uint32_t* pixels)>;
    void BuildCodeTable(const row_source& read_row);

    void BeginChannel(pixel_kind kind, int slot);
    void WriteRow(const void* pixels);

    // In the machine's byte order; types that have a layout are turned around. An empty name is left out.
    void WriteResource(OSType type, int16_t id, const std::string& name, std::span<const uint8_t> data);

    // For what stands between the header and the resources of records without pixels.
    std::ostream& stream() { return stream_; }

    // False when the stream failed, or the record is longer than offsets reach.
    bool Finish(bool has_next);

private:
    struct channel_entry {
        int16_t kind = 0;
        uint32_t offset = 0;
    };

    int64_t Offset() const;
    void PadToEven();
    void WriteBytes(std::span<const uint8_t> bytes);

    std::ostream& stream_;
    record_header header_;
    int64_t start_;
    std::vector<channel_entry> slots_;
    bool compressed_;
    bool has_resources_ = false;
    std::optional<huffman_code> code_;
    std::optional<row_differences> differences_;
    std::vector<uint8_t> coded_;
    pixel_kind kind_ = pixel_kind::colour;
};
