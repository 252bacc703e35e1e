#pragma once

#include "platform/toolbox/types.h"

#include <string>

// Lets the painter point at any command of the menu bar, without running it: its key, or an empty text.
std::string pick_menu_command(Point on_screen);

bool menu_command_is_picked(); // meanwhile no item is grey
