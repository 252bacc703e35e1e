#pragma once

#include "platform/toolbox/types.h"

struct DocMouseEvent;
struct canvas;

// While the guides of a document are shown and tools snap to them, what is less than 6 pixels from one moves there.

Point snap_point_to_guides(canvas* document, Point window_point);
Point snapped_picture_point(const DocMouseEvent& event); // of the picture

// For something that is dragged: `bounds` is where it began, and the pointer holds it `offset` from its corner. The
// pointer moves so that an edge, or itself, comes to lie on a guide. All in pixels of the picture.
Point snap_moving_bounds_to_guides(const canvas& document, Point pointer, const Rect& bounds, Point offset);
