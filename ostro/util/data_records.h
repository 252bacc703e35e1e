#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Walks the records of a data block: a 32-bit length that counts itself, then records of one size. Numbers are
// little-endian.
class WHeskDataIter
{
public:
    enum class Kind { none = -1, schedule = 0, features = 1, modes = 2, other_schedule = 3 };

    virtual ~WHeskDataIter() = default;

    // False, with nothing attached, for a block whose length is wrong or that holds no whole record.
    virtual bool Attach(std::vector<uint8_t> block, Kind kind);
    bool HasMore() const { return !NextRecord().empty(); }
    bool IsEmpty() const { return m_block.empty(); }
    bool IsKindSet() const { return m_kind != Kind::none; }

protected:
    std::span<const uint8_t> NextRecord() const; // empty behind the last
    void Advance() { m_cursor += RecordSize(); }
    size_t RecordSize() const;

    std::vector<uint8_t> m_block;
    size_t m_cursor = 0;
    Kind m_kind = Kind::none;
};

std::vector<uint8_t> make_data_block(std::span<const uint8_t> records);
uint32_t read_little_endian(std::span<const uint8_t> bytes);  // up to four
std::wstring read_fixed_text(std::span<const uint8_t> field); // Windows-1252, up to a zero byte
