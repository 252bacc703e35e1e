#pragma once

#include "bristlon/host/stroke.h"

// Where the points of a stroke lie in what is painted on, and what the brush carries into the first one.

// A point of the document in the picture that is painted on.
BrushSavePnt in_paint_target(BrushSavePnt document_point);

// Whether the picture has the point there, but the layer or mask that is painted on lies too far away to reach it.
bool is_beyond_layer(const BrushSavePnt& document_point);

Point nearest_pixel(const BrushSavePnt& point);

// Gives the brush its first colours and depths; `start` lies in the picture that is painted on.
void load_paint(const BrushSavePnt& start, uint32_t colour, bool clones_colour);
