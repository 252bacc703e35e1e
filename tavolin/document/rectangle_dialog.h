#pragma once

#include "platform/toolbox/types.h"

#include <optional>

// Asks for a rectangle in pixels of the current document, inside of it. `by_size`: the dialog asks for height and width
// in place of bottom and right; the user may switch.
std::optional<Rect> rectangle_dialog(const Rect& rect, bool& by_size);
