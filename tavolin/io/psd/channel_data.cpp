#include "tavolin/io/psd/channel_data.h"

#include "platform/toolbox/memory.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <ostream>
#include <zlib.h>

void PsdChannelData::Add(std::span<const uint8_t> row)
{
    if (!m_packs) {
        m_rows.insert(m_rows.end(), row.begin(), row.end());
        return;
    }
    const size_t start = m_rows.size();
    m_rows.resize(start + row.size() + row.size() / 128 + 1);
    const uint8_t* from = row.data();
    uint8_t* to = &m_rows[start];
    PackBits(from, to, int32_t(row.size()));
    m_lengths.push_back(uint16_t(to - &m_rows[start]));
    m_rows.resize(start + m_lengths.back());
}

void PsdChannelData::AppendLengths(BigEndianWriter& table) const
{
    for (const uint16_t length : m_lengths)
        table.Add(length);
}

void PsdChannelData::WriteRows(std::ostream& stream) const
{
    write_bytes(stream, m_rows);
}

int64_t PsdChannelData::Write(std::ostream& stream, uint32_t& checksum) const
{
    BigEndianWriter head;
    head.Add(uint16_t(m_packs));
    AppendLengths(head);
    write_bytes(stream, head.bytes());
    WriteRows(stream);
    add_to_checksum(checksum, head.bytes());
    add_to_checksum(checksum, m_rows);
    return int64_t(head.bytes().size() + m_rows.size());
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
