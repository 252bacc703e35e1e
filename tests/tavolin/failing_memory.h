#pragma once

#include <string>

#include <gtest/gtest.h>

// While it lives, one request for memory by `new` fails: the given one, counted on this thread from 1. Small ones do
// not count: the program keeps a reserve for them.
class FailingMemory
{
public:
    explicit FailingMemory(int request);
    ~FailingMemory();
    FailingMemory(const FailingMemory&) = delete;

    static bool HasFailed(); // the last one: there were as many requests
};

// Lets each request of `run` fail once, and calls `check` after each time.
template <class Run, class Check>
void try_without_memory(const Run& run, const Check& check)
{
    for (int request = 1;; ++request) {
        SCOPED_TRACE("request " + std::to_string(request));
        {
            const FailingMemory memory(request);
            run();
        }
        check();
        if (!FailingMemory::HasFailed() || testing::Test::HasFailure())
            return;
    }
}
