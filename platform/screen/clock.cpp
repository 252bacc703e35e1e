#include "platform/screen/clock.h"

#include "platform/screen/back_end.h"

#include <atomic>
#include <chrono>

namespace
{
std::atomic<int64_t> held = -1;
}

uint64_t clock_milliseconds()
{
    if (const int64_t time = held; time >= 0)
        return uint64_t(time);
    using namespace std::chrono;
    return uint64_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void hold_clock(int64_t milliseconds)
{
    held = milliseconds;
}
