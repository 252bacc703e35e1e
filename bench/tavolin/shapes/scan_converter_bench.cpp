#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <vector>

#include "tavolin/shapes/scan_converter.h"

// A star of a thousand edges that fills a mask of 4000 by 3000 bytes, beside clearing the mask.

namespace
{

constexpr int width = 4000;
constexpr int height = 3000;

void render_star(benchmark::State& state)
{
    const int edges = int(state.range(0));
    const auto corner = [edges](int i) {
        const double angle = 2 * std::numbers::pi * i / edges;
        const double radius = i % 2 == 0 ? 1 : 0.6;
        return std::pair(float(width / 2.0 * (1 + radius * std::cos(angle))),
                         float(height / 2.0 * (1 + radius * std::sin(angle))));
    };
    std::vector<uint8_t> mask(size_t(width) * height);
    CScanConverter converter;
    for (auto _ : state) {
        converter.BeginScan(FillRule::NonZero, width, height);
        for (int i = 0; i < edges; ++i) {
            const auto [x0, y0] = corner(i);
            const auto [x1, y1] = corner(i + 1);
            converter.AddEdge(x0, y0, x1, y1);
        }
        converter.RenderSpans([&](int row, int left, std::span<const int32_t> coverage) {
            uint8_t* const out = &mask[size_t(row) * width + left];
            for (size_t i = 0; i < coverage.size(); ++i)
                out[i] = uint8_t((std::clamp(coverage[i], 0, 65536) * 255 + 32768) >> 16);
        });
        benchmark::DoNotOptimize(mask.data());
    }
    state.SetItemsProcessed(state.iterations() * width * height);
}
BENCHMARK(render_star)->Arg(10)->Arg(1000)->Arg(30000)->Unit(benchmark::kMillisecond);

void clear_mask(benchmark::State& state)
{
    std::vector<uint8_t> mask(size_t(width) * height);
    for (auto _ : state) {
        std::memset(mask.data(), 255, mask.size());
        benchmark::DoNotOptimize(mask.data());
    }
    state.SetItemsProcessed(state.iterations() * width * height);
}
BENCHMARK(clear_mask)->Unit(benchmark::kMillisecond);

} // namespace
