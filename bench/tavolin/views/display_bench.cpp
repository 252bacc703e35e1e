#include "tests/virtual_display.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

// From a movement of the pointer to paint on the display: the window system, the program and the way back.

namespace
{

void rest(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void run(const std::vector<std::string>& command)
{
    waitpid(start(command), nullptr, 0);
}

void PointerToDisplay(benchmark::State& state)
{
    constexpr int step = 40, first = 400, last = 1100;
    const EmptyHome home;
    const VirtualDisplay screen;
    const pid_t program = start({program_path()});
    screen.WaitForCanvas();
    rest(1500); // until everything is there
    const Window root = DefaultRootWindow(screen.display);
    const auto move = [&](int x, int y) {
        XWarpPointer(screen.display, None, root, 0, 0, 0, 0, x, y);
        XFlush(screen.display);
    };
    int x = first, y = 200;
    const auto begin_line = [&] {
        move(x, y);
        rest(50);
        run({"xdotool", "mousedown", "1"});
        for (int i = 0; i < 3; ++i) {
            move(x += step, y);
            rest(30);
        }
    };
    begin_line();
    for (auto _ : state) {
        state.PauseTiming();
        if (x + step > last) { // the next line
            run({"xdotool", "mouseup", "1"});
            x = first;
            y = y + step < 800 ? y + step : 200;
            begin_line();
        }
        rest(30); // a movement of its own
        x += step;
        const int place = x - step * 3 / 2; // strokes are curves, which the latest point only leads on
        const auto shown = [&] { return screen.Sum(place - 4, y - 3, 9, 7); }; // paper grain leaves gaps
        const uint64_t before = shown();
        state.ResumeTiming();
        move(x, y);
        const auto begin = std::chrono::steady_clock::now();
        while (shown() == before && std::chrono::steady_clock::now() - begin < std::chrono::milliseconds(200)) {
        }
    }
    run({"xdotool", "mouseup", "1"});
    end(program);
}
BENCHMARK(PointerToDisplay)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(100);

} // namespace
