#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/layers/wet/water_color_draft.h"
#include "tavolin/layers/wet/water_color_layer.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <ctime>
#include <memory>
#include <string_view>
#include <vector>

// Five wet strokes across a watercolour layer of 4000 by 3000 pixels.

namespace
{

constexpr int width = 4000, height = 3000;

water_color_layer& wet_layer()
{
    static water_color_layer* const made = [] {
        RIP_instance().init();
        canvas* const document = new_document(height, width, L"", 0x00FFFFFF, false);
        set_current_document(document);
        return static_cast<water_color_layer*>(new_water_color_layer(document, nullptr));
    }();
    return *made;
}

void paint_strokes(water_color_layer& layer)
{
    constexpr int radius = 40, strokes = 5;
    const std::vector<uint32_t> water(2 * radius, std::bit_cast<uint32_t>(200.0f)), pigment(2 * radius, 0x0C820100);
    for (int stroke = 0; stroke < strokes; ++stroke)
        for (int v = 0; v < height; ++v) {
            const int h = 400 + stroke * 700 + int(300 * std::sin(v * 0.004 + stroke));
            layer.Water()->pb_put(v, h - radius, 2 * radius, water.data());
            layer.Pigment()->pb_put(v, h - radius, 2 * radius, pigment.data());
        }
    layer.FindWetArea();
}

water_color_layer& freshly_painted(bool accurate)
{
    water_color_layer& layer = wet_layer();
    layer.flow.diffusion_amount = 0.4f;
    layer.flow.dry_rate = 0.01f;
    layer.flow.evaporation_threshold = 0.1f;
    layer.flow.capillary_factor = 0.3f;
    layer.flow.pickup = 0.05f;
    layer.flow.accurate = accurate;
    paint_strokes(layer);
    return layer;
}

// The same numbers come out of every way to let the water flow.
void show_sum(benchmark::State& state, const water_color_layer& layer)
{
    uint64_t sum = 0;
    std::vector<uint32_t> row(width);
    for (const picture_database* plane : {&layer.Water(), &layer.Pigment(), &layer.Deposit(), &layer.pixels})
        for (int v = 0; v < height; ++v) {
            (*plane)->pb_get(v, 0, width, row.data());
            sum = sum * 31 + std::hash<std::string_view>()({reinterpret_cast<char*>(row.data()), row.size() * 4});
        }
    state.counters["sum"] = double(sum & 0xFFFFFFFF);
}

void flow_step(benchmark::State& state)
{
    water_color_layer& layer = freshly_painted(state.range(0));
    Rect changed;
    for (auto _ : state) {
        layer.DiffuseStep(changed);
        layer.RenderStep(false);
    }
    show_sum(state, layer);
}
BENCHMARK(flow_step)->ArgName("near")->Arg(0)->Arg(1)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();

double processor_ms()
{
    timespec used = {};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return double(used.tv_sec) * 1e3 + double(used.tv_nsec) / 1e6;
}

// As it flows while the painter rests: the longest part is what a pen may have to wait for. The first steps take fresh
// memory from the system and do not count.
void flow_in_parts(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    using Milliseconds = std::chrono::duration<double, std::milli>;
    constexpr int first_steps = 3;
    water_color_layer& layer = freshly_painted(state.range(0));
    double longest = 0, longest_work = 0; // the second without what other programs take
    int step = 0;
    const auto timed = [&](const auto& work) {
        const Clock::time_point start = Clock::now();
        const double used = processor_ms();
        const bool answer = work();
        if (step > first_steps) {
            longest = std::max(longest, Milliseconds(Clock::now() - start).count());
            longest_work = std::max(longest_work, processor_ms() - used);
        }
        return answer;
    };
    Rect changed;
    for (auto _ : state) {
        ++step;
        std::unique_ptr<WaterColorDraft> draft;
        timed([&] { return bool(draft = WaterColorDraft::Of(layer)); });
        while (timed([&] { return draft->DoPart(); })) {
        }
        timed([&] { return draft->Lay(changed); });
    }
    state.counters["longest_ms"] = longest;
    state.counters["longest_work_ms"] = longest_work;
    show_sum(state, layer);
}
BENCHMARK(flow_in_parts)->ArgName("near")->Arg(0)->Arg(1)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
