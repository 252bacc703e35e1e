#pragma once

#include "platform/toolbox/menus.h"

#include <cstdint>

// Menus that list documents: the open ones at the end of the Window menu, where a choice makes one current, and as the
// sources of clones; and those that were open lately. See also `rebuild_window_menu`.

// False for items that are no documents.
bool choose_document_item(int16_t menu_id, int16_t item);
