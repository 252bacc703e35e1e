#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <vector>

class BigEndianWriter;

// The rows of one channel as they will stand in a PSD file.
class PsdChannelData
{
public:
    explicit PsdChannelData(bool packs) : m_packs(packs) {}

    void Add(std::span<const uint8_t> row);

    void AppendLengths(BigEndianWriter& table) const; // of packed rows; else nothing
    void WriteRows(std::ostream& stream) const;

    // How it is packed, the lengths and the rows. The result is their size; the checksum goes on over them.
    int64_t Write(std::ostream& stream, uint32_t& checksum) const;

private:
    const bool m_packs;
    std::vector<uint16_t> m_lengths;
    std::vector<uint8_t> m_rows;
};

void write_bytes(std::ostream& stream, std::span<const uint8_t> bytes);
void add_to_checksum(uint32_t& checksum, std::span<const uint8_t> bytes); // which begins with 0
