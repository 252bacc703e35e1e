#pragma once

#include "bristlon/host/picture_database.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>

struct canvas;

// A picture has 1 to this many pixels a side.
inline constexpr int max_picture_side = 16382;

// A document of that size, not yet current and without a window; null when a side is out of range or memory
// runs out. `path` may be empty. With `pixels`, the document shares that database instead of making one
// filled with `fill`.
canvas* new_canvas(int height, int width, const TNxStringUTF8& path, picture_database pixels, uint32_t fill,
                   bool busy_cursor);
canvas* new_document(int height, int width, const TNxStringUTF8& path, uint32_t fill, bool busy_cursor);

bool document_exists(const canvas* document); // false: it was closed since

// Makes the current document an empty one of a new size, for a reader to fill. Without `force`, a document that
// has that size already only forgets its history. Null, and nothing changed, when it cannot be had.
canvas* reset_current_canvas(int height, int width, bool force);

// The unit of new documents' sizes: 1 pixels, 2 inches, 3 centimetres.
int16_t& default_document_unit();
