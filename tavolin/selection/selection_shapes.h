#pragma once

#include "platform/toolbox/types.h"

class Path;
struct canvas;

// Selecting the inside of an outline.

enum class SelectionMode : int16_t { Replace = 0, Add = 1, Subtract = 2 };

// The outline is in pixels of the document; its edge is soft. One undo step.
void select_shape(canvas* document, const Path& outline, SelectionMode mode);

// What tools do without a modifier key; the property bar sets it.
SelectionMode& usual_selection_mode();
