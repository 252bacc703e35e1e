#pragma once

// Thrown by the stand-in of a function that is declared and called but not written yet.
struct NotBuilt {
    const char* name;
};

// Writes the name to stderr, once for each function.
void report_not_built(const NotBuilt& missing);

// Runs one step of a longer sequence; a step that is not built yet counts as done.
template <class Step>
void run_if_built(Step&& step)
{
    try {
        step();
    } catch (const NotBuilt& missing) {
        report_not_built(missing);
    }
}

// Whether a function is more than a stand-in.
bool is_function_built(const void* function);

extern "C" [[noreturn]] void throw_not_built(const char* name);
