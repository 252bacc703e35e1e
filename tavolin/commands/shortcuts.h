#pragma once

struct EventRecord;

// Runs the command that a key event calls. False: the key calls none, or its command is greyed.
bool run_shortcut(const EventRecord& event);
