#pragma once

#include <cstdint>
#include <span>

// How many pixels a PNG or JPEG file will take, read from its first bytes; 0 for every other file. A few bytes may
// stand for a picture that fills the memory.
int64_t encoded_pixel_count(std::span<const uint8_t> bytes);
