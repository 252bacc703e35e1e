#include "platform/toolbox/port.h"

#include <algorithm>

namespace
{

void reverse_bytes(void* value, int count)
{
    uint8_t* first = static_cast<uint8_t*>(value);
    std::reverse(first, first + count);
}

void reverse_each(void* values, int32_t bytes, int size)
{
    uint8_t* first = static_cast<uint8_t*>(values);
    for (int32_t at = 0; at + size <= bytes; at += size)
        std::reverse(first + at, first + at + size);
}

} // namespace

void Qmw_ByteSwapWORD(void* value)
{
    reverse_bytes(value, 2);
}

void Qmw_ByteSwapLONG(void* value)
{
    reverse_bytes(value, 4);
}

void Qmw_ByteSwapFLOAT(void* value)
{
    reverse_bytes(value, 4);
}

void Qmw_ByteSwapDOUBLE(void* value)
{
    reverse_bytes(value, 8);
}

void Qmw_ByteSwapRect(void* value)
{
    reverse_each(value, 8, 2);
}

void Qmw_ByteSwap881(void* value)
{
    reverse_bytes(value, 12);
}

void Qmw_ByteSwapWORDS(void* values, int32_t bytes)
{
    reverse_each(values, bytes, 2);
}

void Qmw_ByteSwapLONGS(void* values, int32_t bytes)
{
    reverse_each(values, bytes, 4);
}
