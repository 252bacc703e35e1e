#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// Fills what hangs together with a point of the document and is of like colour, in the layer that takes paint and
// within the selection, with the main colour. One undo step.
void fill_like_colour(canvas* document, Point point);

// How far a channel may differ from that of the point, 0 to 255.
int& fill_tolerance();
