#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct canvas;
struct layer;

// What readers of pictures have in common.

// A white document for a picture of that size, or null after a message.
canvas* new_document_for_picture(int64_t height, int64_t width, const TNxStringUTF8& path, bool report);

// A clear layer over the whole of a document, which then counts as see-through; null without memory. Its composite
// method stays when it is painted on: it shows a picture already.
layer* add_clear_layer(canvas& document);
