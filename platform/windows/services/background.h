#pragma once

#include <system_error>
#include <thread>
#include <utility>

// On a thread that nobody waits for. False: there is no memory for one.
template <class Work>
bool run_in_background(Work&& work)
{
    try {
        std::thread(std::forward<Work>(work)).detach();
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}
