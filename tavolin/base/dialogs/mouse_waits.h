#pragma once

#include "platform/toolbox/types.h"

// What follows the press of a mouse button. `place` is in coordinates of the current port; it comes with the place of
// the press and takes the new one. Where the button went up counts as the last move.
enum class MouseWait { Released, Moved, Held };

MouseWait wait_click_or_drag(Point& place);
MouseWait wait_click_drag_or_hold(Point& place, uint32_t ticks); // held still for that long

// For drawing that takes long, and gives way to the painter.
class InputWatch
{
public:
    InputWatch();
    bool HasMore() const; // since then he has dragged on, or pressed a button or a key

private:
    Point m_mouse = {};
};
