#pragma once

#include "platform/toolbox/dialogs.h"

#include <cstdint>

struct canvas;

// While a dialog is open in which the painter works in the picture, the space bar moves the view there, or with the
// command key zooms it. Both answer false when it is not held.
bool press_moves_view(const canvas& document, Point press, uint16_t modifiers); // in the document's window
bool show_view_cursor(uint16_t modifiers);

// To the side of the window that shows the document, so that the painter reaches the picture.
void move_dialog_aside(DialogPtr dialog, const canvas& document);
