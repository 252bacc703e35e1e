#pragma once

#include <string>

struct EventRecord;

// The command that a key event calls; empty: none. Keyboards have signs in different places: when nothing goes by
// exactly this one, the digit of its key counts, and then the sign without the Shift that types it.
std::string command_of_key(const EventRecord& event);

// Runs it. False: there is none, or it is greyed.
bool run_shortcut(const EventRecord& event);
