#pragma once

#include <cstddef>

// Memory that is kept back until there is no more. The first request that fails gives it up: what needs little then
// still works, so that the program can take back what it was doing, tell the user and save. What needs much has to wait
// until as much as was kept back is there again.
namespace [[gnu::visibility("hidden")]] memory_reserve
{

bool allows(size_t size);  // false: the request has to fail
bool give_up(size_t size); // after a request that failed. True: it may be tried again
bool was_needed();         // since the last call

} // namespace gnu::visibility("hidden")]]memory_reserve
