#pragma once

#include "platform/drawing/control_parts.h"
#include "platform/windows/window.h"

#include <functional>

// A scroll bar as its owner shows it.
struct TrackedScrollBar {
    HWND window;                 // has the capture meanwhile
    std::function<RECT()> place; // in screen coordinates
    std::function<ScrollBarState()> state;
    std::function<void(ScrollBarState::Part)> show;  // paints the pressed part
    std::function<void(int code, int position)> act; // SB_ codes; the position counts for the thumb
};

// Follows a press until the button is released. Arrows and the way beside the thumb repeat while they are held.
void track_scroll_bar(const TrackedScrollBar& bar, POINT screen_point);

// What drawing needs to know of a native bar; its last positions belong to the page.
ScrollBarState scroll_bar_state(const ScrollInfo& info);
