#include "tests/tavolin/failing_memory.h"

#include <cstddef>
#include <dlfcn.h>
#include <new>

namespace
{

constexpr size_t small = 300; // test pictures are small, too

thread_local int requests_until_failure = 0; // 0: none fails
thread_local bool has_failed = false;

} // namespace

FailingMemory::FailingMemory(int request)
{
    has_failed = false;
    requests_until_failure = request;
}

FailingMemory::~FailingMemory()
{
    requests_until_failure = 0;
}

bool FailingMemory::HasFailed()
{
    return has_failed;
}

// Stands before the program's own, for its libraries too.
void* operator new(size_t size)
{
    static const auto usual = reinterpret_cast<void* (*)(size_t)>(dlsym(RTLD_NEXT, "_Znwm"));
    if (size > small && requests_until_failure > 0 && --requests_until_failure == 0) {
        has_failed = true;
        throw std::bad_alloc();
    }
    return usual(size);
}
