#include "bristlon/shared/value_noise.h"

namespace bristlon
{

namespace
{

constexpr uint32_t step = 214013, golden = 0x9E3779B9, spread = 0xD5B132B9;

uint32_t lattice_hash(uint32_t i)
{
    return (i * step + golden) * (i + golden) * spread;
}

uint32_t folded(uint32_t hash)
{
    return (hash ^ hash >> 16) & 0xFFFF;
}

uint32_t corner(uint32_t i, uint32_t j)
{
    const uint32_t across = lattice_hash(i), down = (j + golden) * (j * step + golden);
    return folded(across ^ down * across);
}

// 3t^2 - 2t^3
uint32_t fade(uint32_t t)
{
    return uint32_t((uint64_t(t * t >> 16) * (0x18000 - t) * 2) >> 16);
}

uint32_t mixed(uint32_t from, uint32_t to, uint32_t share)
{
    return uint32_t(int64_t(from) + ((int64_t(to) - from) * share >> 16)) & 0xFFFF;
}

} // namespace

uint16_t value_noise(int32_t x, int32_t y)
{
    const uint32_t i = uint32_t(x >> 16), j = uint32_t(y >> 16);
    const uint32_t down = fade(uint32_t(y) & 0xFFFF), across = fade(uint32_t(x) & 0xFFFF);
    return uint16_t(mixed(mixed(corner(i, j), corner(i, j + 1), down),
                          mixed(corner(i + 1, j), corner(i + 1, j + 1), down), across));
}

uint16_t value_noise(int32_t x)
{
    const uint32_t i = uint32_t(x) >> 16;
    return uint16_t(mixed(folded(lattice_hash(i)), folded(lattice_hash(i + 1)), fade(uint32_t(x) & 0xFFFF)));
}

} // namespace bristlon
