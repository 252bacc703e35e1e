#pragma once

#include "platform/toolbox/types.h"

struct WindowRecord;

// While a dialog is open: lets the current tool follow the mouse or pen from a press in a document's window to its
// release.
void use_tool_in_dialog(WindowRecord* window, Point press);
