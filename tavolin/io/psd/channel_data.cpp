#include "tavolin/io/psd/channel_data.h"

#include "platform/toolbox/memory.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <ostream>
#include <zlib.h>

void psd_channel_data::Add(std::span<const uint8_t> row)
{
    if (!packs_) {
        rows_.insert(rows_.end(), row.begin(), row.end());
        return;
    }
    const size_t start = rows_.size();
    rows_.resize(start + row.size() + row.size() / 128 + 1);
    const uint8_t* from = row.data();
    uint8_t* to = &rows_[start];
    PackBits(from, to, int32_t(row.size()));
    lengths_.push_back(uint16_t(to - &rows_[start]));
    rows_.resize(start + lengths_.back());
}

void psd_channel_data::AppendLengths(big_endian_writer& table) const
{
    for (const uint16_t length : lengths_)
        table.Add(length);
}

void psd_channel_data::WriteRows(std::ostream& stream) const
{
    write_bytes(stream, rows_);
}

int64_t psd_channel_data::Write(std::ostream& stream, uint32_t& checksum) const
{
    big_endian_writer head;
    head.Add(uint16_t(packs_));
    AppendLengths(head);
    write_bytes(stream, head.bytes());
    WriteRows(stream);
    add_to_checksum(checksum, head.bytes());
    add_to_checksum(checksum, rows_);
    return int64_t(head.bytes().size() + rows_.size());
}

void write_bytes(std::ostream& stream, std::span<const uint8_t> bytes)
{
    stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

void add_to_checksum(uint32_t& checksum, std::span<const uint8_t> bytes)
{
    if (!bytes.empty()) // without bytes it would begin anew
        checksum = uint32_t(crc32_z(checksum, bytes.data(), bytes.size()));
}
