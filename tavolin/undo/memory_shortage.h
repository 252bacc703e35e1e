#pragma once

#include <functional>
#include <new>
#include <stdexcept>

// Runs a command. Where memory runs out, its unfinished changes are taken back, the user is told in the next quiet
// moment, and the program goes on: false. Inside of another command that one ends, as a whole.
bool run_within_memory(const std::function<void()>& command);

// The same for what the event loop does, where commands may begin.
bool run_event_within_memory(const std::function<void()>& event);

// What a command has done, or Redo, stays from now on, whatever fails after it in the same event.
void keep_finished_steps();

bool& memory_ran_out(); // and the user does not know yet

// For what shows or tells a change that is made already, and has to stay: where memory runs out it is left out.
template <class Work>
void show_within_memory(const Work& work)
{
    try {
        work();
    } catch (const std::bad_alloc&) {
        memory_ran_out() = true;
    } catch (const std::length_error&) {
        memory_ran_out() = true;
    }
}
