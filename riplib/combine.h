#pragma once

#include <cstdint>

// Combine procedures lay a run of source pixels onto a run of destination pixels, in place. IRIP selects
// one from the settings of a layer; these six can also be called directly.
//
// The source's top byte is its transparency (0 opaque). The destination's top byte stays: `norm` takes it
// as a mask that lets the source through, `inv` as one that keeps it out, `flat` ignores it.
using CombineProc = void (*)(uint32_t* destination, const uint32_t* source, int16_t count);

// At full opacity.
void RIP_fc_max_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_max_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_max_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count);

// At IRIP::float_combine_opacity.
void RIP_fc_opacity_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_opacity_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count);
void RIP_fc_opacity_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count);

// Where the pattern of the dissolve method starts: the picture column and row of the next pixel. Each
// thread has its own.
void RIP_fc_dissolve_set_coords(int x, int y);
