#include "platform/not_built.h"

#include <cstdio>
#include <dlfcn.h>
#include <mutex>
#include <set>
#include <string>
#include <string_view>

void report_not_built(const NotBuilt& missing)
{
    static std::mutex guard;
    static std::set<std::string> reported;
    std::lock_guard lock(guard);
    if (reported.insert(missing.name).second)
        std::fprintf(stderr, "not built yet: %s\n", missing.name);
}

bool is_function_built(const void* function)
{
    Dl_info place = {};
    return !dladdr(function, &place) || !place.dli_fname ||
           std::string_view(place.dli_fname).find("_unbuilt.") == std::string_view::npos;
}

void throw_not_built(const char* name)
{
    throw NotBuilt{name};
}
