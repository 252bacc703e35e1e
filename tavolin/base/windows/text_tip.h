#pragma once

#include "platform/toolbox/windows.h"

#include <string>

// A small window that tells something near a point of another window, until it is disposed. Lines end with "\n". Null
// while tips are switched off.
WindowPtr show_text_tip_window(const std::wstring& text, Point place, WindowPtr window);

bool& text_tips_shown();
