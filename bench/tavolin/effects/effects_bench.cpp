#include "bench/tavolin/effects/photograph.h"

#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/float_field.h"
#include "tavolin/effects/surface/colour_affinity.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/tonal/tone_histogram.h"
#include "tavolin/effects/tonal/tone_tables.h"
#include "tavolin/selection/selection_shapes.h"

#include "platform/drawing/graphics.h"

namespace
{

EffectWork negative()
{
    return
        [](EffectSurface& surface) { return change_pixels(surface, [](uint32_t pixel) { return pixel ^ 0xFFFFFF; }); };
}

void make_negative(benchmark::State& state)
{
    run_on_photograph(state, negative());
}

void make_negative_of_selection(benchmark::State& state)
{
    select_shape(&photograph(), Path().Ellipse({100, 100, 3800, 2800}), SelectionMode::Replace);
    run_on_photograph(state, negative());
    select_shape(&photograph(), Path().Rectangle({0, 0, 4000, 3000}), SelectionMode::Replace);
}

void map_all_tones(benchmark::State& state)
{
    const ToneTables tables;
    run_on_photograph(state, map_tones(tables));
}

void adjust_all_colours(benchmark::State& state)
{
    const ColourAdjustment adjustment = {0x2000, 0x4000, -0x2000};
    const int16_t uniform = 1;
    run_on_photograph(state, adjust_colors(adjustment, uniform));
}

void measure_all_tones(benchmark::State& state)
{
    photograph();
    const EffectTarget target = *EffectTarget::Find();
    for (auto _ : state)
        benchmark::DoNotOptimize(measure_tones(target));
}

void find_a_colour(benchmark::State& state)
{
    photograph();
    const EffectTarget target = *EffectTarget::Find();
    const TargetSurface surface(target);
    const ColourAffinity affinity(0x804020, {});
    for (auto _ : state)
        benchmark::DoNotOptimize(FloatField(surface, [&](uint32_t pixel) { return affinity.Of(pixel); }));
}

void blur_a_field(benchmark::State& state)
{
    FloatField field({0, 0, 3000, 4000}, 0.5f);
    for (auto _ : state)
        field.Blur(float(state.range(0)));
}

BENCHMARK(make_negative)->Unit(benchmark::kMillisecond);
BENCHMARK(make_negative_of_selection)->Unit(benchmark::kMillisecond);
BENCHMARK(map_all_tones)->Unit(benchmark::kMillisecond);
BENCHMARK(adjust_all_colours)->Unit(benchmark::kMillisecond);
BENCHMARK(measure_all_tones)->Unit(benchmark::kMillisecond);
BENCHMARK(find_a_colour)->Unit(benchmark::kMillisecond);
BENCHMARK(blur_a_field)->Arg(4)->Arg(50)->Unit(benchmark::kMillisecond);

} // namespace
