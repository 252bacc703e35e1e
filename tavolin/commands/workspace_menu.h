#pragma once

#include <cstdint>

#include "tavolin/upcalls/workspaces.h"
#include <string>

// The menu of workspaces: each of them, and what else can be done with them.
void build_workspace_menu();
bool choose_workspace_item(int16_t menu_id, int16_t item); // false for items of other menus

// Papers and colors that are kept in files elsewhere count as unchanged. After an import, these may be the only ones.
void mark_imported_materials();
