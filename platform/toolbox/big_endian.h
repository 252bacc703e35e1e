#pragma once

#include <cstdint>
#include <vector>

// Numbers with their high byte first.

inline uint16_t read_big16(const uint8_t* at)
{
    return uint16_t(at[0] << 8 | at[1]);
}

inline uint32_t read_big32(const uint8_t* at)
{
    return uint32_t(read_big16(at)) << 16 | read_big16(at + 2);
}

inline void append_big16(std::vector<uint8_t>& bytes, uint32_t value)
{
    bytes.push_back(uint8_t(value >> 8));
    bytes.push_back(uint8_t(value));
}

inline void append_big32(std::vector<uint8_t>& bytes, uint32_t value)
{
    append_big16(bytes, value >> 16);
    append_big16(bytes, value);
}
