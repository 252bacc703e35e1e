#pragma once

#include "platform/toolbox/types.h"

struct canvas;
struct cruiser;

// Gives a document another canvas, which covers `area` in pixels of the old one: what lies outside goes, and room
// beyond the edges gets the paper's colour. Everything stays where it is on the picture. One undo step, recorded in
// scripts. False, and no change: the area is empty or too large, the document belongs to a movie, or there is no
// memory.
bool set_canvas_area(canvas* document, const Rect& area);

// What a canvas or a layer gets at each side; below 0 is cut off.
struct CanvasMargins {
    int top = 0, left = 0, bottom = 0, right = 0;

    bool operator==(const CanvasMargins&) const = default;
};

Rect area_with_margins(const Rect& area, const CanvasMargins& margins);

// A layer, or all members of a group that have pixels. False: nothing was changed.
bool resize_layer_by_margins(canvas& document, cruiser& target, const CanvasMargins& margins);

// Changes the current layer, and of a group all that have pixels, or else the document. False: nothing was changed.
bool apply_canvas_size(canvas& document, const CanvasMargins& margins);

void canvas_size_command(); // asks for the margins
