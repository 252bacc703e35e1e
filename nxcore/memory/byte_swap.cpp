#include "nxcore/memory/byte_swap.h"

#include <bit>

int16_t TNxByteSwap::SwapInt16(int16_t& value)
{
    return value = int16_t(__builtin_bswap16(uint16_t(value)));
}

int32_t TNxByteSwap::SwapInt32(int32_t& value)
{
    return value = int32_t(__builtin_bswap32(uint32_t(value)));
}

uint32_t TNxByteSwap::SwapUInt32(uint32_t& value)
{
    return value = __builtin_bswap32(value);
}

float TNxByteSwap::SwapFloat(float& value)
{
    return value = std::bit_cast<float>(__builtin_bswap32(std::bit_cast<uint32_t>(value)));
}
