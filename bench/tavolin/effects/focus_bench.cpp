#include "bench/tavolin/effects/photograph.h"

#include "tavolin/effects/aperture.h"
#include "tavolin/effects/focus/camera_motion_blur.h"
#include "tavolin/effects/focus/depth_of_field.h"
#include "tavolin/effects/focus/super_soften.h"
#include "tavolin/effects/focus/zoom_blur.h"
#include "tavolin/effects/multi_scale_filter.h"
#include "tavolin/effects/smart_blur.h"

#include <cmath>

// What blurs, on the same picture; the argument is the radius, or the strength in percent.

namespace
{

void soften_by_scales(benchmark::State& state)
{
    run_on_photograph(state, [&](EffectSurface& surface) {
        return CMultiScaleFilter::ChangeRows(surface, float(state.range(0)),
                                             [](const EffectRow& row, std::span<const uint32_t> blurred) {
                                                 std::ranges::copy(blurred, row.pixels.begin());
                                             });
    });
}

void soften_within_circle(benchmark::State& state)
{
    const Aperture circle(float(state.range(0)));
    run_on_photograph(state, [&](EffectSurface& surface) { return average_within(surface, circle); });
}

void sharpen_within_circle(benchmark::State& state)
{
    const Aperture circle(float(state.range(0)));
    run_on_photograph(state, [&](EffectSurface& surface) { return sharpen_within(surface, circle, {}); });
}

void super_soften(benchmark::State& state)
{
    const SuperSoftening softening = {Fixed(state.range(0) * 0x10000), 0};
    run_on_photograph(state, super_soften_with(softening));
}

void smart_blur_picture(benchmark::State& state)
{
    const float amount = float(state.range(0)) / 100;
    run_on_photograph(state, smart_blur(amount));
}

void depth_of_field(benchmark::State& state)
{
    const DepthOfField depth = {Fixed(state.range(0) * 0x10000), 0x10000, 3};
    run_on_photograph(state, blur_by_depth(depth));
}

void zoom_blur(benchmark::State& state)
{
    ZoomBlur zoom;
    zoom.amount = double(state.range(0)) / 100;
    run_on_photograph(state, blur_by_zoom(zoom));
}

void camera_motion_blur(benchmark::State& state)
{
    CameraMotion motion;
    std::vector<int32_t> spiral;
    for (int i = 0; i < state.range(0); ++i)
        for (const double part : {std::cos(i / 10.0), std::sin(i / 10.0)})
            spiral.push_back(int32_t(part * i * 0x10000));
    motion.path.SetNumbers(spiral);
    run_on_photograph(state, blur_along_path(motion));
}

BENCHMARK(soften_by_scales)->Arg(3)->Arg(30)->Arg(60)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(soften_within_circle)->Arg(3)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(sharpen_within_circle)->Arg(3)->Unit(benchmark::kMillisecond);
BENCHMARK(super_soften)->Arg(3)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(smart_blur_picture)->Arg(50)->Unit(benchmark::kMillisecond);
BENCHMARK(depth_of_field)->Arg(20)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK(zoom_blur)->Arg(10)->Arg(90)->Unit(benchmark::kMillisecond);
BENCHMARK(camera_motion_blur)->Arg(50)->Arg(500)->Unit(benchmark::kMillisecond);

} // namespace
