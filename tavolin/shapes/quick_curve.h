#pragma once

#include "nxcore/geometry/rect.h"

#include <span>

struct canvas;

// Makes a shape of a freehand line, which is given as it was sampled in the window: 16.16 pixels of the document. A
// line that comes back to its start is closed. Too short ones leave nothing but a clear selection.
void add_quick_curve(canvas& document, std::span<const TNxPoint> samples);
