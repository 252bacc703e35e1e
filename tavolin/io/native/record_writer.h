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
class KeptRowStore;

// Where the rows of a channel come from, for those that are kept.
struct RowOrigin {
    const IPictureDatabase* pixels = nullptr;
    int top = 0, left = 0;
    bool is_inverted = false;
};

// Writes one record of a native document: the header, which the caller fills in, then channels of rows, then resources.
//
//     RiffRecordWriter writer(stream, header, slots);
//     writer.BuildCodeTable(rows, after_some);            // of the first channel
//     writer.WriteChannel(PixelKind::colour, 0, rows, after_some);
//     writer.WriteResource('NOTE', 0, {}, bytes);
//     writer.Finish(true);                                // another record follows
class RiffRecordWriter
{
public:
    RiffRecordWriter(std::ostream& stream, const RecordHeader& header, int slots);

    // Gives the pixels of one row, as many bytes each as the channel's kind has. Called on several threads, in any
    // order.
    using RowSource = std::function<void(int row, void* pixels)>;
    // Called now and then, on the caller's thread, with the number of rows done since the last time. It may throw.
    using RowProgress = std::function<void(int rows)>;

    // The code of all rows follows from those of the first channel. Uncompressed records need none.
    void BuildCodeTable(const RowSource& read_row, const RowProgress& after_some, const RowOrigin& from = {});
    void WriteChannel(PixelKind kind, int slot, const RowSource& read_row, const RowProgress& after_some,
                      const RowOrigin& from = {});

    // Rows that did not change since an earlier file are taken from there.
    void UseKeptRows(KeptRowStore* kept) { m_kept = kept; }

    // The code table follows from some of the rows: sooner there, and a little longer records.
    void WriteQuickly() { m_is_quick = true; }

    // In the machine's byte order; types that have a layout are turned around. An empty name is left out.
    void WriteResource(OSType type, int16_t id, const std::string& name, std::span<const uint8_t> data);

    // For what stands between the header and the resources of records without pixels.
    std::ostream& stream() { return m_stream; }

    // False when the stream failed, or the record is longer than offsets reach.
    bool Finish(bool has_next);

private:
    struct ChannelEntry {
        int16_t kind = 0;
        uint32_t offset = 0;
    };

    void BeginChannel(PixelKind kind, int slot);
    void EncodeRows(const RowSource& read_row, PixelKind kind, int first, int end, std::vector<uint8_t>& coded) const;
    HuffmanCode::Histogram CountBytes(const RowSource& read_row, const RowProgress& after_some, int part) const;
    int RowsAtOnce() const;
    int64_t Offset() const;
    void PadToEven();
    void WriteBytes(std::span<const uint8_t> bytes);

    std::ostream& m_stream;
    RecordHeader m_header;
    int64_t m_start;
    std::vector<ChannelEntry> m_slots;
    bool m_compressed;
    bool m_has_resources = false;
    std::optional<HuffmanCode> m_code;
    std::vector<uint8_t> m_repeated; // how a row like the one above it is coded in this channel
    KeptRowStore* m_kept = nullptr;
    bool m_is_quick = false;
};
