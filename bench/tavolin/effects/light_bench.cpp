#include "bench/tavolin/effects/photograph.h"

#include "platform/renderer/impasto.h"
#include "tavolin/effects/spot_lights.h"
#include "tavolin/effects/surface_relief.h"
#include "tavolin/painting/impasto.h"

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

BENCHMARK(light_with_lamps)->Arg(1)->Arg(5)->Unit(benchmark::kMillisecond);
BENCHMARK(raise_relief)->Arg(0)->Arg(20)->Unit(benchmark::kMillisecond);

} // namespace
