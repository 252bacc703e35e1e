#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;

// The grid, and the marks of a text that is edited, over a part of a document's view: `pixels` are those of `area`, in
// window coordinates.
void draw_view_overlays(const canvas& document, uint32_t* pixels, const Rect& area);

bool overlays_leave_picture(const canvas& document); // lines of the grid or of guides may also lie beside it
