#pragma once

#include "nxcore/geometry/rect.h"

struct canvas;

// What a rectangle selects, in 16.16 pixels of the document. With `toggle` it takes back what was selected before.

void marquee_select_points(canvas& document, const TNxRect& area, bool toggle); // and segments that it touches
void marquee_select_shapes(canvas& document, const TNxRect& area, bool toggle); // whole ones that it touches
