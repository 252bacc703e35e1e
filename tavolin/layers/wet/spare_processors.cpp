#include "tavolin/layers/wet/spare_processors.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <omp.h>

namespace
{

// All threads of the machine that run or could, this one among them. Nothing is known: 1.
int running_threads()
{
    std::ifstream figures("/proc/loadavg");
    double over_time[3];
    int running = 1;
    figures >> over_time[0] >> over_time[1] >> over_time[2] >> running;
    return std::max(running, 1);
}

int spare_processors()
{
    using Clock = std::chrono::steady_clock;
    constexpr auto holds_for = std::chrono::milliseconds(50);
    static Clock::time_point next_look = {};
    static int spare = 1;
    if (const Clock::time_point now = Clock::now(); now >= next_look) {
        spare = std::max(omp_get_num_procs() - (running_threads() - 1), 1);
        next_look = now + holds_for;
    }
    return spare;
}

} // namespace

SpareProcessors::SpareProcessors() : m_threads_before(omp_get_max_threads())
{
    omp_set_num_threads(std::min(spare_processors(), m_threads_before));
}

SpareProcessors::~SpareProcessors()
{
    omp_set_num_threads(m_threads_before);
}
