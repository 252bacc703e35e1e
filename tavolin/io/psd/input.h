#pragma once

#include <concepts>
#include <cstdint>
#include <istream>
#include <span>
#include <stdexcept>
#include <vector>

// A PSD file that cannot be read on. What stands in it is checked where it is read; nothing is left half done.
struct PsdProblem : std::runtime_error {
    enum Kind { damaged, lengths_differ, unknown_compression };

    explicit PsdProblem(Kind what = damaged) : std::runtime_error("PSD"), what_is_wrong(what) {}

    Kind what_is_wrong;
};

// The bytes of the file by their places. Numbers have their high byte first. Whatever lies outside the file throws.
class PsdInput
{
public:
    explicit PsdInput(std::istream& stream);

    int64_t size() const { return m_size; }
    int64_t position() const { return m_position; }
    void Seek(int64_t position);
    void Skip(int64_t count) { Seek(m_position + count); }

    void Read(std::span<uint8_t> bytes);
    std::vector<uint8_t> ReadBlock(int64_t count);

    // For who reads on from here without this object; Seek comes next.
    std::istream& StreamHere();

    template <std::integral Value>
    Value Get()
    {
        uint8_t bytes[sizeof(Value)];
        Read(bytes);
        std::make_unsigned_t<Value> value = 0;
        for (const uint8_t byte : bytes)
            value = std::make_unsigned_t<Value>(uint64_t(value) << 8 | byte);
        return Value(value);
    }

private:
    std::istream& m_stream;
    const int64_t m_start; // of the file, in the stream
    int64_t m_size = 0;
    int64_t m_position = 0;
};
