#pragma once

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/controls.h"

#include <functional>

// What controls, lists and dialogs share.

ScrollBarState scroll_state(const ControlRecord& control);

// Moves the thumb with the mouse; `moved` is told each new value.
void track_thumb(ControlRef control, Point start, const std::function<void()>& moved);

// Calls `step` at once, and again and again after a pause while the mouse button is held. `inside` tells whether the
// mouse is where it counts.
void repeat_while_held(const std::function<bool()>& inside, const std::function<void()>& step);

// One turn of a loop that follows the mouse: false when the button is up.
bool mouse_still_down();
