#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <string>

// Adds a square icon to the current resource file, with the number and the name of what it shows: its bounds, then its
// pixels row by row. Nothing happens when memory runs out.
void add_library_icon(OSType type, int16_t id, const std::string& name, int16_t side, std::span<const uint32_t> pixels);
