#include "bristlon/wet/diffusion.h"
#include "tests/bristlon/small_host.h"

#include "riplib/rip.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

namespace
{

// Wet paint of an arc across a large picture creeps, as it does when the pen is lifted.
void CreepingArc(benchmark::State& state)
{
    constexpr int width = 4000, height = 3000, radius = 12, points = 3000;
    SmallHost host(width, height);
    host.Use(SmallHost::PlainBrush());
    PictureRecord& document = host.Document();
    for (auto _ : state) {
        state.PauseTiming();
        adopt_database(document.digital_wet_plane, &document, RIP_instance().CreatePictureDatabase(width, height, 0),
                       1);
        for (int i = 0; i < points; ++i) {
            const double turn = std::numbers::pi * i / points;
            const int h = int(2000 - 1500 * std::cos(turn)), v = int(2500 - 2000 * std::sin(turn));
            const Rect dab = {int16_t(v - radius), int16_t(h - radius), int16_t(v + radius), int16_t(h + radius)};
            SmallHost::Fill(document.digital_wet_plane, dab, 0x41804020 + uint32_t(i % 64));
        }
        state.ResumeTiming();
        bristlon::diffuse_wet_paint(document, document, {480, 480, 2530, 3530}, int(state.range(0)));
    }
    state.counters["sum"] = SmallHost::Sum(document);
}
BENCHMARK(CreepingArc)->ArgName("passes")->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
