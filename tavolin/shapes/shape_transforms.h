#pragma once

#include "tavolin/shapes/outline_drags.h"

struct EventRecord;

// Handles around a frame count from the bottom left over the top left and on: corners are even.
int opposite_handle(int handle);
TNxPoint place_of_handle(int handle, const TNxRect& frame); // a corner, or the middle of a side

// Scaling, turning and slanting the selected shapes by the handles around them.
std::unique_ptr<OutlineDrag> begin_handle_drag(canvas& document, TNxPoint start, int handle, uint32_t modifiers);

// A press on a handle of a selected shape, or of a group of shapes, drags it until the release. Command turns them by
// the corners and slants them by the sides, Shift keeps proportions. False: there was none.
bool shape_handle_mouse_down(canvas& document, const EventRecord& press);

// What the pointer shows over such a handle, at a place of the window; 0: there is none.
int16_t shape_handle_cursor(canvas& document, Point place, bool command);
