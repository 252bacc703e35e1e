#pragma once

#include "nxcore/geometry/rect.h"

struct canvas;

// What a rectangle selects, in 16.16 pixels of the document. With `toggle` it takes back what was selected before.

void select_points_in(canvas& document, const TNxRect& area, bool toggle); // and segments that it touches
void select_shapes_in(canvas& document, const TNxRect& area, bool toggle); // whole ones that it touches
