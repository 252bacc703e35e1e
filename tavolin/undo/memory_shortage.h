#pragma once

#include <functional>

// Runs a command. Where memory runs out, its unfinished changes are taken back, the user is told in the next quiet
// moment, and the program goes on: false. Inside of another command that one ends, as a whole.
bool run_within_memory(const std::function<void()>& command);

// The same for what the event loop does, where commands may begin.
bool run_event_within_memory(const std::function<void()>& event);

// What a command has done, or Redo, stays from now on, whatever fails after it in the same event.
void keep_finished_steps();

bool& memory_ran_out(); // and the user does not know yet

// Whether what is being caught comes from that: also containers that memory could never hold, and threads that did not
// start.
bool is_lack_of_memory();

// For what shows or tells a change that is made already, and has to stay: where memory runs out it is left out.
template <class Work>
void show_within_memory(const Work& work)
{
    try {
        work();
    } catch (...) {
        if (!is_lack_of_memory())
            throw;
        memory_ran_out() = true;
    }
}
