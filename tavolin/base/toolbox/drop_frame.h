#pragma once

#include "platform/toolbox/windows.h"

// Around the place in a window where something that is dragged would be kept. Drawing it twice restores.
void invert_drop_frame(WindowPtr window, const Rect& area);
