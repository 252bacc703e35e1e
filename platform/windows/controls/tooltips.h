#pragma once

#include "platform/windows/handles.h"

// Tells the tooltips what the mouse does: they appear when it rests and vanish when something is pressed.
void tooltips_see_mouse(HWND window, UINT message, POINT screen_point);
