#include "bristlon/shared/random.h"

#include <atomic>
#include <ctime>

namespace
{

constexpr int32_t usual_seed = 0x1234567;

std::atomic<int32_t> shared_state = 0; // 0: not started

int32_t first_state()
{
    timespec now{};
    clock_gettime(CLOCK_MONOTONIC, &now);
    const int32_t milliseconds = int32_t((int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1000000) & 0x7FFFFFFE);
    return milliseconds ? milliseconds : usual_seed;
}

} // namespace

int32_t random_state()
{
    int32_t unseeded = 0;
    shared_state.compare_exchange_strong(unseeded, first_state(), std::memory_order_relaxed);
    return shared_state;
}

uint16_t random_u16()
{
    int32_t before = shared_state.load(std::memory_order_relaxed);
    int32_t after;
    do {
        after = before ? before : first_state();
        random_state_next(after);
    } while (!shared_state.compare_exchange_weak(before, after, std::memory_order_relaxed));
    return uint16_t(after >> 15);
}

void random_seed(int32_t seed)
{
    shared_state = seed > 0 ? seed : usual_seed;
}
