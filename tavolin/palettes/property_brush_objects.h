#pragma once

#include "bristlon/host/brush_variant.h"

#include <cstdint>
#include <vector>

inline constexpr int16_t property_divider = -1;

// The controls of a brush that the property bar shows, by their objects, with dividers between them. They depend on
// what kind of brush it is.
std::vector<int16_t> property_brush_objects(const BrushVariant& variant);
