#pragma once

#include "tavolin/document/owned_cruiser.h"

struct StructuredCloneParams;
struct layer;

// Pictures of materials in another size.
OwnedCruiser<layer> scaled_layer(const layer& original, int height, int width);

// The same for the cells of a nozzle, each by itself: none gets colours of its neighbours.
OwnedCruiser<layer> scaled_cells(const layer& original, const StructuredCloneParams& cells, Fixed scale);

inline constexpr int largest_scaled_side = 8191;
int16_t scaled_side(int side, Fixed scale); // at least one pixel
