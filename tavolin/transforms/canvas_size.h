#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/layers/layer_margins.h"

struct canvas;
struct cruiser;

// Gives a document another canvas, which covers `area` in pixels of the old one: what lies outside goes, and room
// beyond the edges gets the paper's colour. Everything stays where it is on the picture. One undo step, recorded in
// scripts. False, and no change: the area is empty or too large, the document belongs to a movie, or there is no
// memory.
bool set_canvas_area(canvas* document, const Rect& area);

// Changes the current layer, and of a group all that have pixels, or else the document. False: nothing was changed.
bool apply_canvas_size(canvas& document, const CanvasMargins& margins);

void canvas_size_command(); // asks for the margins
