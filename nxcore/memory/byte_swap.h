#pragma once

#include <cstdint>

// Reverses the bytes of a value in place and returns the new value.
struct TNxByteSwap {
    static int16_t SwapInt16(int16_t& value);
    static int32_t SwapInt32(int32_t& value);
    static uint32_t SwapUInt32(uint32_t& value);
    static float SwapFloat(float& value);
};
