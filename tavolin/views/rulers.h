#pragma once

#include "platform/toolbox/regions.h"

class DbryEditArea;
struct DocMouseEvent;
struct canvas;

// The rulers along the top and the left of a document, and the guides that are pulled out of them. One ruler is
// `upright`: it measures the picture's height and, unless the view is turned, holds the marks of level guides.

Rect ruler_rect(const DbryEditArea& area, bool upright);
Rect ruler_corner(const DbryEditArea& area);

// Between a ruler's places in the window and 16.16 coordinates of the picture.
double place_on_ruler(const canvas& document, bool upright, double coordinate);
double coordinate_on_ruler(const canvas& document, bool upright, int place);

void draw_rulers(DbryEditArea& area, RgnHandle part); // as far as the part reaches under them

// --- Commands
void toggle_rulers();
void toggle_snap_to_ruler_ticks();
void ruler_units_dialog();
