#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>
#include <vector>

// --- Numbers whose low byte comes first

template <int count>
constexpr uint32_t little_endian(const uint8_t* bytes)
{
    uint32_t number = 0;
    for (int i = count; i-- > 0;)
        number = number << 8 | bytes[i];
    return number;
}

inline void append_little_endian(std::string& bytes, uint32_t number, int count)
{
    for (int i = 0; i < count; i++)
        bytes += char(number >> 8 * i);
}

// The bytes of a file one by one, read in large pieces. Nothing lies behind its end.
class FileBytes
{
public:
    explicit FileBytes(std::istream& stream);

    uint64_t size() const { return m_size; }
    void Seek(uint64_t place);
    void Skip(uint64_t count);

    static constexpr int at_end = -1;
    int Next() { return m_next < m_piece.size() || Refill() ? m_piece[m_next++] : at_end; }
    bool Read(std::span<uint8_t> bytes); // false: the file ends before; the rest is 0

private:
    bool Refill();

    std::istream& m_stream;
    uint64_t m_size = 0;
    uint64_t m_end_of_piece = 0; // in the file
    std::vector<uint8_t> m_piece;
    size_t m_next = 0;
};
