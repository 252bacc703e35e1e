#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

class NativeBitmap;

// Adds a square icon to the current resource file, with the number and the name of what it shows: its bounds, then its
// pixels row by row. Nothing happens when memory runs out.
void add_library_icon(OSType type, int16_t id, const std::string& name, int16_t side, std::span<const uint32_t> pixels);

// The pixels of a stored drawing; null when there is none, or it is too large for a list.
std::unique_ptr<NativeBitmap> drawn_picture(Handle record);
