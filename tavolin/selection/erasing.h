#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;
struct picture;

// Taking selected pixels away.

enum class ErasedPart { Selected, WholeRectangle, NotSelected };

// Puts a colour, of layers with its transparency, in the place of what a document or one of its layers holds in a
// rectangle of its databases; partly selected pixels keep a part. Wet paint, ink and relief go with the colours.
// False: all was as it is now.
bool erase_selected_area(canvas& document, picture& target, const Rect& area, uint32_t colour, ErasedPart part);

// Only the relief of an image layer: its colours are covered, and what it covers stays.
void flatten_selected_relief(canvas& document, picture& target, const Rect& area);
