#pragma once

#include <cstdint>
#include <vector>

struct canvas;

// What a document shows, as a small JPEG file of at most 512 pixels a side, in the colours of screens. Empty when it
// cannot be made.
std::vector<uint8_t> make_thumbnail_jpeg(canvas& document);
