#pragma once

#include "platform/toolbox/menus.h"

#include <cstdint>

struct Plugin;

// What plug-ins offer, in the menus: filters among the effects, pictures from elsewhere and other files in the File
// menu, and layers of their own.

void build_plugin_menus();
bool choose_plugin_item(int16_t menu_id, int16_t item); // false for other menus

const Plugin* last_plugin();  // that was chosen there; null: none, or it is gone
void repeat_last_plugin();    // with the same target rules
void layer_options_command(); // of a plug-in's layer, or of any other
