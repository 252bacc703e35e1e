#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

// Numbers in records of bytes.

// With the high byte first, one after the other.
class big_endian_writer
{
public:
    template <std::integral Value>
    void Add(Value value)
    {
        for (int shift = int(sizeof value) * 8 - 8; shift >= 0; shift -= 8)
            bytes_.push_back(uint8_t(std::make_unsigned_t<Value>(value) >> shift));
    }
    void Add(float value) { Add(std::bit_cast<uint32_t>(value)); }
    void Add(double value) { Add(std::bit_cast<uint64_t>(value)); }
    void AddBytes(std::span<const uint8_t> bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
    void AddZeros(size_t count) { bytes_.resize(bytes_.size() + count); }

    const std::vector<uint8_t>& bytes() const { return bytes_; }

private:
    std::vector<uint8_t> bytes_;
};

// Gives zeros behind the end, and tells so.
class big_endian_reader
{
public:
    explicit big_endian_reader(std::span<const uint8_t> bytes) : rest_(bytes) {}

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

    bool ended_early() const { return ended_early_; }

private:
    uint8_t NextByte()
    {
        ended_early_ |= rest_.empty();
        const uint8_t byte = rest_.empty() ? 0 : rest_.front();
        rest_ = rest_.subspan(rest_.empty() ? 0 : 1);
        return byte;
    }

    std::span<const uint8_t> rest_;
    bool ended_early_ = false;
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
struct field_run {
    size_t place;
    int width;
    int count;
};
void reverse_fields(std::span<uint8_t> record, std::span<const field_run> runs);
