#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

// Numbers in records of bytes.

// With the high byte first, one after the other.
class BigEndianWriter
{
public:
    template <std::integral Value>
    void Add(Value value)
    {
        for (int shift = int(sizeof value) * 8 - 8; shift >= 0; shift -= 8)
            m_bytes.push_back(uint8_t(std::make_unsigned_t<Value>(value) >> shift));
    }
    void Add(float value) { Add(std::bit_cast<uint32_t>(value)); }
    void Add(double value) { Add(std::bit_cast<uint64_t>(value)); }
    void AddBytes(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }
    void AddZeros(size_t count) { m_bytes.resize(m_bytes.size() + count); }

    const std::vector<uint8_t>& bytes() const { return m_bytes; }

private:
    std::vector<uint8_t> m_bytes;
};

// Gives zeros behind the end, and tells so.
class BigEndianReader
{
public:
    explicit BigEndianReader(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    template <std::integral Value>
    Value Get()
    {
        std::make_unsigned_t<Value> value = 0;
        for (size_t i = 0; i < sizeof value; i++)
            value = std::make_unsigned_t<Value>(uint64_t(value) << 8 | NextByte());
        return Value(value);
    }
    float GetFloat() { return std::bit_cast<float>(Get<uint32_t>()); }
    double GetDouble() { return std::bit_cast<double>(Get<uint64_t>()); }

    bool ended_early() const { return m_ended_early; }

private:
    uint8_t NextByte()
    {
        m_ended_early |= m_rest.empty();
        const uint8_t byte = m_rest.empty() ? 0 : m_rest.front();
        m_rest = m_rest.subspan(m_rest.empty() ? 0 : 1);
        return byte;
    }

    std::span<const uint8_t> m_rest;
    bool m_ended_early = false;
};

// In the machine's byte order, at fixed places.
template <class Value>
void put_native(std::span<uint8_t> record, size_t place, Value value)
{
    std::memcpy(&record[place], &value, sizeof value);
}

template <class Value>
Value get_native(std::span<const uint8_t> record, size_t place)
{
    Value value;
    std::memcpy(&value, &record[place], sizeof value);
    return value;
}

// `count` values of `width` bytes each from `place` on are turned around.
struct FieldRun {
    size_t place;
    int width;
    int count;
};
void reverse_fields(std::span<uint8_t> record, std::span<const FieldRun> runs);
