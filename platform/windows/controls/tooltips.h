#pragma once

#include "platform/windows/handles.h"

// Tells the tooltips what the mouse does: they appear when it rests and vanish when something is pressed.
void tooltips_see_mouse(HWND window, UINT message, POINT screen_point);

// A pressed key ends them, as what it does may move what they tell of. Held keys only change what they say.
void tooltips_see_key(int key);
