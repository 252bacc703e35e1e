#pragma once

#include <cstdint>

// Colours 0x00RRGGBB mixed as paint: `a` takes up the densities of `b`, at an amount of 65535 all of them, or eight
// times as much.
uint32_t absorb_mix(uint32_t a, uint32_t b, uint16_t amount);
uint32_t absorb_mix_strong(uint32_t a, uint32_t b, uint16_t amount);
