#pragma once

#include "platform/screen/region.h"

#include <span>

// Shows buttons with these icons side by side, the first of them over a button of the toolbox, for as long as the
// mouse is held down. Answers the one on which it is released, or -1.
int open_tool_flyout(std::span<const char* const> icons, const RECT& first_on_screen);
