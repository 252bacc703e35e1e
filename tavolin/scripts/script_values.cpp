#include "tavolin/scripts/script_values.h"

#include <bit>
#include <limits>

namespace
{

constexpr size_t distortion_values = 33;
constexpr int32_t distortion_size = 4 + distortion_values * extended_size;

constexpr int extended_bias = 16383;
constexpr int double_bias = 1023;
constexpr int fraction_bits = 52;

template <class Value>
void put_big_endian(Value value, uint8_t* stored)
{
    for (int i = int(sizeof(Value)) - 1; i >= 0; --i) {
        stored[i] = uint8_t(value);
        value = Value(value >> (sizeof(Value) > 1 ? 8 : 0));
    }
}

template <class Value>
Value get_big_endian(const uint8_t* stored)
{
    Value value = 0;
    for (size_t i = 0; i < sizeof(Value); ++i)
        value = Value(value << 8 | stored[i]);
    return value;
}

template <class Value>
void encode_array(const void* data, std::span<uint8_t> stored)
{
    const char* source = static_cast<const char*>(data);
    for (size_t i = 0; i + sizeof(Value) <= stored.size(); i += sizeof(Value)) {
        Value value;
        std::memcpy(&value, source + i, sizeof value);
        put_big_endian(value, stored.data() + i);
    }
}

template <class Value>
void decode_array(std::span<const uint8_t> stored, void* data)
{
    char* target = static_cast<char*>(data);
    for (size_t i = 0; i + sizeof(Value) <= stored.size(); i += sizeof(Value)) {
        const Value value = get_big_endian<Value>(stored.data() + i);
        std::memcpy(target + i, &value, sizeof value);
    }
}

} // namespace

int32_t stored_size(int32_t byte_count, ScriptValueType type)
{
    switch (type) {
    case ScriptValueType::Double:
        return extended_size;
    case ScriptValueType::Distortion:
        return distortion_size;
    case ScriptValueType::Header:
        return 8;
    default:
        return byte_count;
    }
}

void encode_extended(double value, uint8_t* stored)
{
    std::fill_n(stored, extended_size, uint8_t(0));
    const uint64_t bits = std::bit_cast<uint64_t>(value);
    const int exponent = int(bits >> fraction_bits & 0x7FF);
    if (exponent == 0)
        return;
    const uint16_t sign_and_exponent = uint16_t(bits >> 63 << 15 | (exponent - double_bias + extended_bias));
    const uint64_t fraction = bits & ((uint64_t(1) << fraction_bits) - 1);
    put_big_endian(sign_and_exponent, stored);
    put_big_endian(sign_and_exponent, stored + 2);
    put_big_endian(uint64_t(1) << 63 | fraction << 11, stored + 4);
}

double decode_extended(const uint8_t* stored)
{
    const uint16_t sign_and_exponent = get_big_endian<uint16_t>(stored);
    if (sign_and_exponent == 0)
        return 0;
    const uint64_t sign = uint64_t(sign_and_exponent >> 15) << 63;
    const int exponent = (sign_and_exponent & 0x7FFF) - extended_bias + double_bias;
    if (exponent <= 0)
        return std::bit_cast<double>(sign);
    if (exponent >= 0x7FF)
        return std::bit_cast<double>(sign | std::bit_cast<uint64_t>(std::numeric_limits<double>::infinity()));
    const uint64_t fraction = get_big_endian<uint64_t>(stored + 4) << 1 >> 12;
    return std::bit_cast<double>(sign | uint64_t(exponent) << fraction_bits | fraction);
}

void encode_script_value(const void* data, int32_t byte_count, ScriptValueType type, std::span<uint8_t> stored)
{
    switch (type) {
    case ScriptValueType::Shorts:
        return encode_array<uint16_t>(data, stored);
    case ScriptValueType::Longs:
        return encode_array<uint32_t>(data, stored);
    case ScriptValueType::Double:
        return encode_extended(*static_cast<const double*>(data), stored.data());
    case ScriptValueType::Header: {
        const auto& header = *static_cast<const ScriptRecordHeader*>(data);
        put_big_endian(header.opcode, stored.data());
        put_big_endian(header.word2, stored.data() + 2);
        put_big_endian(uint32_t(header.length), stored.data() + 4);
        return;
    }
    case ScriptValueType::Distortion:
        std::fill_n(stored.begin(), 4, uint8_t(0));
        for (size_t i = 0; i < distortion_values; ++i)
            encode_extended(static_cast<const double*>(data)[i], stored.data() + 4 + i * extended_size);
        return;
    case ScriptValueType::Bytes:
        std::memcpy(stored.data(), data, size_t(byte_count));
    }
}

void decode_script_value(std::span<const uint8_t> stored, void* data, int32_t byte_count, ScriptValueType type)
{
    switch (type) {
    case ScriptValueType::Shorts:
        return decode_array<uint16_t>(stored, data);
    case ScriptValueType::Longs:
        return decode_array<uint32_t>(stored, data);
    case ScriptValueType::Double:
        *static_cast<double*>(data) = decode_extended(stored.data());
        return;
    case ScriptValueType::Header:
        *static_cast<ScriptRecordHeader*>(data) = {get_big_endian<uint16_t>(stored.data()),
                                                   get_big_endian<uint16_t>(stored.data() + 2),
                                                   int32_t(get_big_endian<uint32_t>(stored.data() + 4))};
        return;
    case ScriptValueType::Distortion:
        for (size_t i = 0; i < distortion_values; ++i)
            static_cast<double*>(data)[i] = decode_extended(stored.data() + 4 + i * extended_size);
        return;
    case ScriptValueType::Bytes:
        std::memcpy(data, stored.data(), size_t(byte_count));
    }
}
