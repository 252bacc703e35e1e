#pragma once

#include "platform/toolbox/types.h"

#include <span>

// The menu of a row in a list: commands by their keys, a null pointer for a line between them. The place is in the
// current port.
void run_list_menu(std::span<const char* const> keys, Point point);
