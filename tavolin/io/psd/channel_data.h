#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <vector>

class big_endian_writer;

// The rows of one channel as they will stand in a PSD file.
class psd_channel_data
{
public:
    explicit psd_channel_data(bool packs) : packs_(packs) {}

    void Add(std::span<const uint8_t> row);

    void AppendLengths(big_endian_writer& table) const; // of packed rows; else nothing
    void WriteRows(std::ostream& stream) const;

    // How it is packed, the lengths and the rows. The result is their size; the checksum goes on over them.
    int64_t Write(std::ostream& stream, uint32_t& checksum) const;

private:
    const bool packs_;
    std::vector<uint16_t> lengths_;
    std::vector<uint8_t> rows_;
};

void write_bytes(std::ostream& stream, std::span<const uint8_t> bytes);
void add_to_checksum(uint32_t& checksum, std::span<const uint8_t> bytes); // which begins with 0
