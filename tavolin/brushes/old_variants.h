#pragma once

#include "bristlon/host/brush_variant.h"

#include <optional>
#include <span>

// A brush as older versions of the program kept it: one packed record, here with its numbers in the machine's byte
// order. What those versions did not know gets its usual value. Nothing for a record that is no brush.
std::optional<BrushVariant> convert_old_variant(std::span<const uint8_t> record);

std::string old_variant_name(std::span<const uint8_t> record);
bool old_variant_was_current(std::span<const uint8_t> record); // in its category
