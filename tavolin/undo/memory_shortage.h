#pragma once

#include <functional>

// Runs a command. Where memory runs out, its unfinished changes are taken back, the user is told in the next quiet
// moment, and the program goes on: false. Inside of another command that one ends, as a whole.
bool run_within_memory(const std::function<void()>& command);

// The same for what the event loop does, where commands may begin.
bool run_event_within_memory(const std::function<void()>& event);

bool& memory_ran_out(); // and the user does not know yet
