#include "tavolin/app/startup/process_entry.h"

#include <cstdlib>
#include <unistd.h>

int main(int count, char** arguments)
{
    // Threads that wait by spinning take the processors from other programs, and from the display. The library that
    // runs them reads this before `main`.
    constexpr char name[] = "OMP_WAIT_POLICY";
    if (!getenv(name) && setenv(name, "passive", 0) == 0)
        execv("/proc/self/exe", arguments); // comes back only when it cannot
    return run_program(count, arguments);
}
