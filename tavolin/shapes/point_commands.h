#pragma once

#include "nxcore/geometry/rect.h"

struct canvas;

// Commands that change the paths of a document's shapes. Each is a step, and recorded in scripts; what has nothing to
// act on changes nothing.

// Clicks, in 16.16 pixels of the document. A click beside every outline beeps.
void add_point_click(canvas& document, TNxPoint point);
void remove_point_click(canvas& document, TNxPoint point);
void scissors_click(canvas& document, TNxPoint point);

// Two selected ends of open paths.
bool can_join_points(canvas& document);
void join_selected_points(canvas& document);
bool can_close_shapes(canvas& document);
void close_selected_shapes(canvas& document);

// Moves the selected anchors to their middle, in one direction or both.
bool can_average_points(canvas& document);
void average_points(canvas& document, bool x, bool y);
void average_points_command(); // asks for the direction

// Two selected closed shapes: the smaller one becomes a hole of the other.
bool can_make_compound_path(canvas& document);
void make_compound_path(canvas& document);
bool can_release_compound_path(canvas& document);
void release_compound_path(canvas& document);
