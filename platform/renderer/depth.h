#pragma once

#include <cstdint>

// The height of paint, row by row. A layer's cell holds its height in the low 16 bits, 0x8000 being flat. A
// composed row, the sum of all layers, has 24 bits and starts out flat at `flat_composed_depth`; its top byte
// stays as it is.

inline constexpr uint32_t flat_depth = 0x8000;
inline constexpr uint32_t flat_composed_depth = 0xFF080000;
inline constexpr int32_t composed_depth_offset = (flat_composed_depth & 0xFFFFFF) - flat_depth; // above stored heights

// How the next calls combine: 0 not at all, 1 add, 2 subtract, 3 replace. One setting for each thread.
void depth_combine_setup(int16_t method);

// `pixels`, which may be null, tell by their transparency how far heights are replaced; `offset` is what lies
// between a stored and a composed height.
void call_depth_combine_proc(uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count);
void depth_composite_add(uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count);
