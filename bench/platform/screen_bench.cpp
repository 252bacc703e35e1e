#include "platform/screen/back_end.h"
#include "platform/screen/memory_screen.h"
#include "platform/screen/screen.h"

#include <benchmark/benchmark.h>

#include <cstring>
#include <memory>
#include <vector>

// Frames of 3840 by 2160 pixels, beside a plain copy of the same bytes.

namespace
{
constexpr int32_t width = 3840, height = 2160;

void BM_CopyBytesOfFrame(benchmark::State& state)
{
    std::vector<uint32_t> from(size_t(width) * height), to(from.size());
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size() * 4);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BM_CopyBytesOfFrame)->Unit(benchmark::kMillisecond);

void BM_ComposeOneWindow(benchmark::State& state)
{
    MemoryScreen screen(width, height);
    ScreenWindow window;
    window.Place({0, 0, width, height});
    window.Show(true);
    for (auto _ : state) {
        window.Changed(RECT{0, 0, width, height});
        present_screen();
    }
}
BENCHMARK(BM_ComposeOneWindow)->Unit(benchmark::kMillisecond);

void BM_ComposeTwentyTranslucentWindows(benchmark::State& state)
{
    MemoryScreen screen(width, height);
    std::vector<std::unique_ptr<ScreenWindow>> windows;
    for (int32_t i = 0; i < 20; ++i) {
        ScreenWindow& window = *windows.emplace_back(std::make_unique<ScreenWindow>());
        window.Place({i * 40, i * 40, i * 40 + 600, i * 40 + 800});
        window.SetTranslucent(true);
        window.Show(true);
    }
    for (auto _ : state) {
        for (const auto& window : windows)
            window->Changed(RECT{0, 0, 600, 800});
        present_screen();
    }
}
BENCHMARK(BM_ComposeTwentyTranslucentWindows)->Unit(benchmark::kMillisecond);

// Needs a display of that size: Xvfb :9 -screen 0 3840x2160x24
void BM_ShowFrameOnDisplay(benchmark::State& state)
{
    if (!open_display()) {
        state.SkipWithError("no display");
        return;
    }
    screen_back_end().ShowDesktop(true);
    const SIZE size = screen_size();
    ScreenWindow window;
    window.Place({0, 0, size.cx, size.cy});
    window.Show(true);
    const int32_t part = state.range(0) ? 64 : size.cx; // a dab, or everything
    for (auto _ : state) {
        window.Changed(RECT{0, 0, part, state.range(0) ? 64 : size.cy});
        present_screen();
        screen_frame(); // waits until the display has read it
    }
}
BENCHMARK(BM_ShowFrameOnDisplay)->Arg(0)->Arg(1)->ArgNames({"dab"})->Unit(benchmark::kMillisecond);
} // namespace
