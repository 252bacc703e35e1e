#pragma once

#include "bristlon/host/brush_variant.h"

#include <cstdint>

// Brushes name the controls that the brush creator offers for them. Controls that no brush can name are always offered.
bool brush_wants_control(const BrushVariant& variant, int16_t object);
