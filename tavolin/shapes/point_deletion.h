#pragma once

#include <cstdint>

struct canvas;

// Deletes the selected points, and the shapes that have no others. Their neighbours are joined, or with `sever` the
// path falls apart at the gaps. As a step, recorded in scripts.
void delete_selected_points(canvas& document, bool sever);

// What the Delete key does while a tool acts on points: a pen takes back the end of its path, the others sever at the
// selected points. False: nothing is selected.
bool delete_points_of_tool(canvas& document);

// Joins the neighbours, as a step of that name. The caller records it.
void remove_selected_points(canvas& document, uint16_t undo_name);
