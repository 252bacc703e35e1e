#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

struct canvas;

// While the guides of a document are shown and tools snap to them, what is less than 6 pixels of the window from one
// moves there.

TNxPoint snap_point_to_guides(const canvas* document, Point window_point);         // 16.16, of the picture
TNxPoint snap_point_to_grid_or_guides(const canvas& document, Point window_point); // the same; the grid comes first

// A handle that was pressed, mostly a few pixels beside its middle, goes with the pointer and snaps itself.
class HeldHandle
{
public:
    HeldHandle(const canvas& document, TNxPoint handle, Point pressed);
    TNxPoint PlaceAt(Point pointer) const;

private:
    const canvas& m_document;
    const TNxPoint m_handle, m_pressed;
};

// A corner of an area of whole pixels: a pixel of the picture, or a line between two.
struct AreaCorner {
    Point place;
    bool on_vertical = false; // line, on the left of the pixel
    bool on_horizontal = false;
};
AreaCorner snapped_area_corner(const canvas& document, Point window_point);

// An area covers the pixels under both its corners, each `pixel` wide; but one that ends at a line has nothing behind
// it.
void end_area_at_lines(AreaCorner& a, AreaCorner& b, int pixel);

// For something that is dragged: `bounds` is where it began, and the pointer holds it `offset` from its corner. The
// pointer moves so that an edge, or itself, comes to lie on a guide. All in pixels of the picture.
Point snap_moving_bounds_to_guides(const canvas& document, Point pointer, const Rect& bounds, Point offset);
