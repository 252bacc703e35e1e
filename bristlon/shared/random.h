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
