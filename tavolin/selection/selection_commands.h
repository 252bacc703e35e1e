#pragma once

#include "tavolin/upcalls/selections.h"
#include <cstdint>

struct canvas;

// The Select menu, on the current document. Each command makes one undo step, and scripts know it.

void select_all();
void select_visible_area();                // what the window shows of the picture; not of a turned one
void deselect();                           // the selection can come back
void record_deselection();                 // after it was ended by a step of another kind
bool can_reselect(const canvas& document); // false: nothing was removed, or it stands again
void reselect();
void invert_selection(canvas& document);

// What both do to a document that has a selection; scripts hear nothing.
void remove_selection(canvas& document, int16_t step_name);
