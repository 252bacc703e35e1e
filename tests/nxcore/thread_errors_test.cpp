#include "nxcore/memory/thread_errors.h"

#include <new>

TEST(ThreadErrors, ComeBackBehindTheLoop)
{
    ThreadErrors errors;
    int done = 0;
#pragma omp parallel for reduction(+ : done)
    for (int i = 0; i < 1000; ++i)
        errors.Try([&] {
            if (i == 500)
                throw std::bad_alloc();
            ++done;
        });
    EXPECT_LT(done, 1000);
    EXPECT_THROW(errors.Rethrow(), std::bad_alloc);
    EXPECT_NO_THROW(ThreadErrors().Rethrow());
}
