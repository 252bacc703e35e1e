#include "tavolin/app/startup/process_entry.h"

#include <cstdlib>
#include <unistd.h>

namespace
{

// What libraries read before `main`.
struct Setting {
    const char *name, *value;
};
constexpr Setting settings[] = {
    // Threads that wait by spinning take the processors from other programs, and from the display.
    {"OMP_WAIT_POLICY", "passive"},
    // Copies of pictures come from the system in large pages: hundreds of times fewer, which take a fraction of the
    // time.
    {"GLIBC_TUNABLES", "glibc.malloc.hugetlb=1"},
};

} // namespace

int main(int count, char** arguments)
{
    bool are_new = false;
    for (const Setting& setting : settings)
        are_new |= !getenv(setting.name) && setenv(setting.name, setting.value, 0) == 0;
    if (are_new)
        execv("/proc/self/exe", arguments); // comes back only when it cannot
    return run_program(count, arguments);
}
