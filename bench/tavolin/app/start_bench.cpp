#include "tests/virtual_display.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

// From the command to a window with an empty canvas on a virtual display.

namespace
{

void StartToCanvas(benchmark::State& state)
{
    const EmptyHome home;
    const VirtualDisplay screen;
    for (auto _ : state) {
        const pid_t child = start({program_path()});
        screen.WaitForCanvas();
        state.PauseTiming();
        end(child);
        while (screen.ShowsCanvas())
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        state.ResumeTiming();
    }
}
BENCHMARK(StartToCanvas)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);

} // namespace
