// Soft round dabs at half opacity, one every half radius, zigzag over a large picture.
#include "tests/bristlon/small_host.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int width = 2400, height = 1600;

std::vector<BrushSavePnt> zigzag(int step)
{
    std::vector<BrushSavePnt> points;
    for (int y = 100; y < height - 100; y += step)
        points.push_back(SmallHost::At(y / step % 2 ? 100 : width - 100, y));
    return points;
}

// On the document, or on a layer that starts transparent.
void soft_round_dabs(benchmark::State& state, bool on_layer)
{
    SmallHost host(width, height);
    if (on_layer)
        host.AddLayer();
    BrushVariant brush = SmallHost::PlainBrush();
    brush.radius = float(state.range(0));
    brush.opacity = 0.5f;
    brush.advance = 0.5f;
    host.Use(brush);
    const std::vector<BrushSavePnt> points = zigzag(int(state.range(0)));
    double dabs = 0, pixels = 0;
    for (auto _ : state) {
        host.painted.clear();
        host.Stroke(points);
        dabs += double(host.painted.size());
        for (const Rect& rect : host.painted)
            pixels += double(rect.bottom - rect.top) * double(rect.right - rect.left);
    }
    state.counters["dabs"] = benchmark::Counter(dabs, benchmark::Counter::kIsRate);
    state.counters["pixels"] = benchmark::Counter(pixels, benchmark::Counter::kIsRate);
}

void SoftRoundDabs(benchmark::State& state)
{
    soft_round_dabs(state, false);
}

void SoftRoundDabsOnLayer(benchmark::State& state)
{
    soft_round_dabs(state, true);
}

} // namespace

BENCHMARK(SoftRoundDabs)->Arg(5)->Arg(20)->Arg(60)->Arg(250)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SoftRoundDabsOnLayer)->Arg(5)->Arg(20)->Arg(60)->Arg(250)->UseRealTime()->Unit(benchmark::kMillisecond);
