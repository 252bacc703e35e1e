#include "bench/tavolin/effects/photograph.h"

#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/esoterica/marbling.h"
#include "tavolin/effects/esoterica/maze.h"
#include "tavolin/effects/focus/glass_distortion.h"
#include "tavolin/effects/surface/quick_warp.h"
#include "tavolin/effects/surface/sketch.h"
#include "tavolin/effects/surface/warp_fields.h"
#include "tavolin/effects/surface/woodcut.h"

// What moves pixels or draws the picture anew, on the same picture.

namespace
{

void image_warp(benchmark::State& state)
{
    const std::vector<WarpField> fields(size_t(state.range(0)), {WarpShape::Smooth, {0.5, 1.2}, {0.05, 0.02}, 0.3});
    run_on_photograph(state, warp_with(fields));
}

void quick_warp(benchmark::State& state)
{
    run_on_photograph(state, warp_quickly({int16_t(state.range(0)), 0x10000, 0x10000}));
}

void glass_distortion(benchmark::State& state)
{
    Glass glass;
    glass.source = int16_t(HeightSource::Luminance);
    glass.samples = int16_t(state.range(0));
    run_on_photograph(state, distort_with(glass));
}

void marbling(benchmark::State& state)
{
    const MarblingRecipe recipe = {{Rake(), Rake()}, int16_t(state.range(0))};
    run_on_photograph(state, marble_with(recipe));
}

void maze(benchmark::State& state)
{
    const auto thickness = int(state.range(0));
    for (auto _ : state) {
        Maze made((4000 / thickness + 1) / 2, (3000 / thickness + 1) / 2);
        made.Build({}, [](float) { return true; });
        made.Solve();
    }
}

void sketch(benchmark::State& state)
{
    run_on_photograph(state, draw_sketch({}));
}

void woodcut(benchmark::State& state)
{
    photograph();
    Woodcut woodcut;
    woodcut.colour_count = int16_t(state.range(0));
    find_woodcut_colours(woodcut, *EffectTarget::Find());
    run_on_photograph(state, print_woodcut(woodcut));
}

BENCHMARK(image_warp)->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(quick_warp)->DenseRange(0, 4)->Unit(benchmark::kMillisecond);
BENCHMARK(glass_distortion)->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(marbling)->DenseRange(1, 4)->Unit(benchmark::kMillisecond);
BENCHMARK(maze)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);
BENCHMARK(sketch)->Unit(benchmark::kMillisecond);
BENCHMARK(woodcut)->Arg(16)->Arg(256)->Unit(benchmark::kMillisecond);

} // namespace
