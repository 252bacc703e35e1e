#pragma once

#include "platform/toolbox/menus.h"

// Any text, also one with the marks of menu definitions.
void append_menu_text(MenuHandle menu, const std::wstring& text);
void append_menu_line(MenuHandle menu);

void clear_menu(MenuHandle menu, int16_t kept = 0); // the first ones stay
