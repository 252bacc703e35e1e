#pragma once

#include "platform/windows/handles.h"

// A window that asks for them gets each finger by itself, as WM_TOUCH, until it is lifted. Such a finger is no mouse
// and makes no gestures.

constexpr UINT WM_TOUCH = 0x2C0; // see touch_of
bool RegisterTouchWindow(HWND window, UINT flags);
bool UnregisterTouchWindow(HWND window);

constexpr uint32_t TOUCHEVENTF_MOVE = 1, TOUCHEVENTF_DOWN = 2, TOUCHEVENTF_UP = 4;
struct TouchInput {
    int finger;
    uint32_t flags; // one of the three
    POINT place;    // on the screen
};
TouchInput touch_of(WPARAM w, LPARAM l);
