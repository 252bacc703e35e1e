#include "platform/drawing/context.h"
#include "platform/toolbox/quickdraw.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace
{
constexpr int width = 3840, height = 2160;

// A painted frame on its way to a window, beside a plain copy of the same bytes.

void copy_frame_plainly(benchmark::State& state)
{
    const std::vector<uint32_t> pixels(size_t(width) * height, 0x123456);
    std::vector<uint32_t> frame(pixels.size());
    for (auto _ : state) {
        std::memcpy(frame.data(), pixels.data(), pixels.size() * 4);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(copy_frame_plainly)->Unit(benchmark::kMicrosecond);

void copy_frame_to_context(benchmark::State& state)
{
    const std::vector<uint32_t> pixels(size_t(width) * height, 0x123456);
    NativeBitmap frame(width, height);
    const BITMAPINFO info{width, -height, 32};
    for (auto _ : state) {
        Graphics context(frame);
        SetDIBitsToDevice(&context, 0, 0, width, height, pixels.data(), &info);
    }
}
BENCHMARK(copy_frame_to_context)->Unit(benchmark::kMicrosecond);

void measure_10000_labels(benchmark::State& state)
{
    NativeBitmap bitmap(1, 1);
    Graphics context(bitmap);
    for (auto _ : state)
        for (int i = 0; i < 10000; ++i)
            benchmark::DoNotOptimize(context.MeasureString(L"Label " + std::to_wstring(i)));
}
BENCHMARK(measure_10000_labels)->Unit(benchmark::kMillisecond);

void draw_10000_labels(benchmark::State& state)
{
    NativeBitmap bitmap(400, 40);
    Graphics context(bitmap);
    for (auto _ : state)
        for (int i = 0; i < 10000; ++i)
            context.DrawString(L"Label " + std::to_wstring(i), 10, 20, 0xFF000000);
}
BENCHMARK(draw_10000_labels)->Unit(benchmark::kMillisecond);

void draw_10000_port_labels(benchmark::State& state)
{
    GWorldPtr world;
    const Rect bounds = {0, 0, 40, 400};
    NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0);
    MacSetPort(world);
    for (auto _ : state)
        for (int i = 0; i < 10000; ++i) {
            MoveTo(10, 20);
            DrawString(reinterpret_cast<ConstPascal>("\12Label 1234"));
        }
    MacSetPort(nullptr);
    DisposeGWorld(world);
}
BENCHMARK(draw_10000_port_labels)->Unit(benchmark::kMillisecond);
} // namespace
