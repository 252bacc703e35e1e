#pragma once

#include <cstdint>

// Lays a run of wet paint onto the pixels under it. The top byte of a cell of wet paint is its strength, the
// others its colour; 0 is dry. `amount`, 0 to 1, is how far paint with an odd strength has dried in.

void applyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, float amount);

// On a layer the pixels also gain coverage.
void applyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, float amount);
