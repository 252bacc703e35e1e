#pragma once

#include "tavolin/commands/command_items.h"

#include <string>

// The command that a key event calls; empty: none. Keyboards have signs in different places: when nothing goes by
// exactly this one, the digit or the Latin letter that it stands for counts, and then the sign without the Shift that
// types it.
std::string command_of_key(const EventRecord& event);

// The shortcut that a command gets when a painter presses this key for it: the one by which the key has its command
// now, if there is one. 0: the key can't be given.
ShortcutCode shortcut_to_give(const EventRecord& event);

// Runs it. False: there is none, or it is greyed.
bool run_shortcut(const EventRecord& event);
