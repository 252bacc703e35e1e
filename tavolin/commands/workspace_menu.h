#pragma once

#include <cstdint>

#include "tavolin/upcalls/workspaces.h"
#include <string>

// The menu of workspaces: each of them, and what else can be done with them.
void build_workspace_menu();
bool choose_workspace_item(int16_t menu_id, int16_t item); // false for items of other menus
