#include "tavolin/app/startup/process_entry.h"

#include "tests/tavolin/app/scratch_folder.h"

#include <gtest/gtest.h>
#include <unistd.h>

// As after the end of the remote shell that started it. What it tells there comes before it saves.
TEST(ProcessEntry, GoesOnWhenNobodyReadsWhatItTells)
{
    const ScratchFolder without_resources;
    const auto run = [] {
        int ends[2] = {};
        const bool is_unread = pipe(ends) == 0 && close(ends[0]) == 0 && dup2(ends[1], STDERR_FILENO) >= 0;
        unsetenv("DISPLAY");
        _exit(is_unread ? run_program(0, nullptr) : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}
