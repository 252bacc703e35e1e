#include "platform/not_built.h"

#include <cstdio>
#include <mutex>
#include <set>
#include <string>

void report_not_built(const NotBuilt& missing)
{
    static std::mutex guard;
    static std::set<std::string> reported;
    std::lock_guard lock(guard);
    if (reported.insert(missing.name).second)
        std::fprintf(stderr, "not built yet: %s\n", missing.name);
}

void throw_not_built(const char* name)
{
    throw NotBuilt{name};
}
