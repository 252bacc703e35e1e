#include "bench/tavolin/effects/photograph.h"

#include "platform/renderer/impasto.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/surface/spot_lights.h"
#include "tavolin/effects/surface/surface_relief.h"
#include "tavolin/effects/surface/target_miniature.h"
#include "tavolin/layers/wet/impasto.h"

namespace
{

void light_with_lamps(benchmark::State& state)
{
    const Lighting lighting = {1, {0.3f, 0.3f, 0.3f}, std::vector<SpotLight>(size_t(state.range(0)))};
    run_on_photograph(state, light_with(lighting));
}

void raise_relief(benchmark::State& state)
{
    const std::unique_ptr<CEmap> lights = new_light_map();
    SurfaceTexture texture;
    texture.source = int16_t(HeightSource::Luminance);
    texture.soften = Fixed(state.range(0) * 0x10000);
    run_on_photograph(state, shade_with(texture, *lights));
}

// What the dialog of lights shows, here of a layer over the photograph.
void make_a_miniature(benchmark::State& state)
{
    canvas& document = photograph();
    layer* const above = new_layer_for_rect(&document, {0, 0, 3000, 4000}, 0x80FF0000);
    put_layer(*above, top_of(document));
    const EffectTarget target(document, *above, {0, 0, 3000, 4000});
    for (auto _ : state)
        benchmark::DoNotOptimize(TargetMiniature::Within(target, 368, 312).Width());
    take_layer_out(*above);
    release_cruiser(above);
}

BENCHMARK(make_a_miniature)->Unit(benchmark::kMillisecond);
BENCHMARK(light_with_lamps)->Arg(1)->Arg(5)->Unit(benchmark::kMillisecond);
BENCHMARK(raise_relief)->Arg(0)->Arg(20)->Unit(benchmark::kMillisecond);

} // namespace
