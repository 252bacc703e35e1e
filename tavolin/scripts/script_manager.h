#pragma once

#include "tavolin/scripts/stored_script.h"

#include <optional>

// The dialog that lists the scripts of the open library: to choose one, and to delete, import and export them or to
// open another library. The title is an item of string list 400. Nothing: cancelled.
std::optional<StoredScript> script_manager_dialog(int16_t title);

void play_script_from_manager();

// When and by whom a script was recorded; a beep when it does not tell.
void show_script_info(const StoredScript& script);
