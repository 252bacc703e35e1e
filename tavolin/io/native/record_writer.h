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

class IPictureDatabase;
class kept_rows;

// Where the rows of a channel come from, for those that are kept.
struct row_origin {
    const IPictureDatabase* pixels = nullptr;
    int top = 0, left = 0;
    bool is_inverted = false;
};

// Writes one record of a native document: the header, which the caller fills in, then channels of rows, then resources.
//
//     riff_record_writer writer(stream, header, slots);
//     writer.BuildCodeTable(rows, after_some);            // of the first channel
//     writer.WriteChannel(pixel_kind::colour, 0, rows, after_some);
//     writer.WriteResource('NOTE', 0, {}, bytes);
//     writer.Finish(true);                                // another record follows
class riff_record_writer
{
public:
    riff_record_writer(std::ostream& stream, const record_header& header, int slots);

    // Gives the pixels of one row, as many bytes each as the channel's kind has. Called on several threads, in any
    // order.
    using row_source = std::function<void(int row, void* pixels)>;
    // Called now and then, on the caller's thread, with the number of rows done since the last time. It may throw.
    using row_progress = std::function<void(int rows)>;

    // The code of all rows follows from those of the first channel. Uncompressed records need none.
    void BuildCodeTable(const row_source& read_row, const row_progress& after_some, const row_origin& from = {});
    void WriteChannel(pixel_kind kind, int slot, const row_source& read_row, const row_progress& after_some,
                      const row_origin& from = {});

    // Rows that did not change since an earlier file are taken from there.
    void UseKeptRows(kept_rows* kept) { kept_ = kept; }

    // The code table follows from some of the rows: sooner there, and a little longer records.
    void WriteQuickly() { is_quick_ = true; }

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

    void BeginChannel(pixel_kind kind, int slot);
    void EncodeRows(const row_source& read_row, pixel_kind kind, int first, int end, std::vector<uint8_t>& coded) const;
    huffman_code::histogram CountBytes(const row_source& read_row, const row_progress& after_some, int part) const;
    int RowsAtOnce() const;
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
    std::vector<uint8_t> repeated_; // how a row like the one above it is coded in this channel
    kept_rows* kept_ = nullptr;
    bool is_quick_ = false;
};
