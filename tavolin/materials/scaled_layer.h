#pragma once

#include "tavolin/document/owned_cruiser.h"

struct layer;

// Pictures of materials in another size.
OwnedCruiser<layer> scaled_layer(const layer& original, int height, int width);

inline constexpr int largest_scaled_side = 8191;
int16_t scaled_side(int side, Fixed scale); // at least one pixel
