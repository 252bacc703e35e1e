#pragma once

#include "tavolin/commands/key_sets.h"

class ShortcutCategories;

// Keys in files that the user chooses. What fails is told.

std::optional<KeySet> import_key_set();  // a new set, and the current keys. Nothing: cancelled, or it failed
std::optional<KeySet> save_key_set_as(); // the same from the current keys, beside a file of them
void export_key_set();
void write_shortcut_listing(const ShortcutCategories& categories);
