#pragma once

#include <cstdint>

// Where the next pixel of the dissolve pattern lies in the picture. The pattern depends on nothing else, so a
// picture looks the same every time.
struct DissolvePlace {
    int32_t x = 1;
    int32_t y = 1;
};

extern thread_local DissolvePlace dissolve_place;

// A 32-bit integer hash with arithmetic shifts to the right.
constexpr uint32_t dissolve_number(int32_t x, int32_t y)
{
    const auto shifted = [](uint32_t value, int places) { return uint32_t(int32_t(value) >> places); };
    uint32_t key = (uint32_t(x) << 16) + uint32_t(int32_t(int16_t(y)));
    key += ~(key << 15);
    key ^= shifted(key, 10);
    key *= 9;
    key ^= shifted(key, 6);
    key += ~(key << 11);
    return (shifted(key, 16) ^ key) & 0xFFFF;
}
