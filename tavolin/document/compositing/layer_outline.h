#pragma once

#include "nxcore/geometry/rect.h"

struct DocumentView;
struct cruiser;

// Lines in the document's window, inverted: drawing twice restores.
void draw_layer_outline(cruiser* object);
void draw_view_line(DocumentView* view, TNxPoint from, TNxPoint to);
