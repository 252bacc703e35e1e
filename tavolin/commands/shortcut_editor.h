#pragma once

#include "tavolin/commands/command_items.h"

#include <cstdint>
#include <string>

// The page of the preferences on which the painter gives commands their keys.
int16_t KeyboardShortcutsDialog(); // the next page; see base/dialogs/preference_page.h

// Whether the system or the interface needs a key for itself.
bool is_reserved_shortcut(ShortcutCode code);
