#pragma once

#include "platform/toolbox/menus.h"

// The main window hears that a menu is about to open; it answers with Qmw_InitMenuMsg, which asks
// the program's handlers to enable and name the items.
void announce_menu_to_program(MenuHandle menu);
void announce_menu(MenuHandle menu);

void remove_menu_bar();
