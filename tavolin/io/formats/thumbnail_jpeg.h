#pragma once

#include <cstdint>
#include <functional>
#include <vector>

struct canvas;

// What a document shows, as a small JPEG file of at most 512 pixels a side, in the colours of screens. Empty when it
// cannot be made. Tells the rows of the document that it is done with.
std::vector<uint8_t> make_thumbnail_jpeg(canvas& document, const std::function<void(int rows)>& after_some = {});
