#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// Gives a document another canvas, which covers `area` in pixels of the old one: what lies outside goes, and room
// beyond the edges gets the paper's colour. Everything stays where it is on the picture. One undo step, recorded in
// scripts. False, and no change: the area is empty or too large, the document belongs to a movie, or there is no
// memory.
bool set_canvas_area(canvas* document, const Rect& area);
