#pragma once

#include <cstdint>

// The minimal standard generator: state x 16807 modulo 2^31 - 1.

constexpr int32_t random_state_next(int32_t& state)
{
    return state = int32_t(int64_t(state) * 16807 % 0x7FFFFFFF);
}

// The sequence that the engine's dabs draw from. Each call is one step, whatever other threads do.
uint16_t random_u16();
void random_seed(int32_t seed); // 0 or less: a fixed seed
int32_t random_state();         // `random_seed` leads back to it

// A lot for a pixel, the same whichever thread draws it. Another `seed` gives it another one.
constexpr uint32_t lot_at(int h, int v, uint32_t seed)
{
    const uint32_t place = uint32_t(h) * 0x9E3779B1u ^ uint32_t(v) * 0x85EBCA77u ^ seed;
    return (place ^ place >> 15) * 0x2C1B3C6Du;
}
