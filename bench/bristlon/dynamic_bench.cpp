// A pen of 200 points a second at 3000 pixels a second: every point has 5 ms.
#include "bristlon/shared/random.h"
#include "tests/bristlon/small_host.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <optional>

namespace
{

constexpr int width = 2400, height = 1600;

constexpr double fast = 15, usual = 7.5; // pixels from point to point

std::vector<BrushSavePnt> curves(double way)
{
    std::vector<BrushSavePnt> points;
    double angle = 0, x = 400, y = 400;
    for (int i = 0; i < 400; ++i) {
        angle += 0.03 + 0.02 * std::sin(i * 0.1);
        x += way * std::cos(angle);
        y += way * std::sin(angle);
        points.push_back(SmallHost::At(x, y, 0.6 + 0.4 * std::sin(i * 0.05)));
    }
    return points;
}

void paint(benchmark::State& state, const BrushVariant& brush, std::optional<CruiserType> layer = {}, double way = fast)
{
    SmallHost host(width, height);
    if (layer)
        host.AddLayer(*layer);
    restart_brushes(1);
    random_seed(1);
    host.Use(brush);
    const std::vector<BrushSavePnt> points = curves(way);
    host.Stroke(points); // the first one touches fresh memory
    state.counters["sum"] = SmallHost::Sum(host.Target());
    for (auto _ : state)
        host.Stroke(points);
    state.counters["points"] =
        benchmark::Counter(double(state.iterations() * points.size()), benchmark::Counter::kIsRate);
}

BrushVariant brush_of(DabType type, float radius)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = type;
    brush.radius = radius;
    brush.resat = 0.5f;
    brush.bleed = 0.5f;
    brush.opacity = 0.8f;
    return brush;
}

// The feature size sets how many bristles there are.
void Bristles(benchmark::State& state)
{
    BrushVariant brush = brush_of(DabType::CamelHair, float(state.range(0)));
    brush.feature_size = float(state.range(1)) / 10;
    paint(state, brush);
}

void BristlesOnLayer(benchmark::State& state)
{
    BrushVariant brush = brush_of(DabType::CamelHair, float(state.range(0)));
    brush.feature_size = float(state.range(1)) / 10;
    paint(state, brush, CruiserType::Image);
}

void Oil(benchmark::State& state)
{
    BrushVariant brush = brush_of(DabType::DigitalOilTool, float(state.range(0)));
    brush.oil_load = brush.oil_wetness = brush.oil_blend = brush.oil_bristling = 0.5f;
    paint(state, brush);
}

void LiquidInk(benchmark::State& state)
{
    BrushVariant brush = brush_of(DabType::LiquidInkCamelHair, float(state.range(0)));
    brush.feature_size = float(state.range(1)) / 10;
    brush.bristle_fraction = 0.55f;
    brush.advance = 0.4f;
    brush.smoothness = 0.6f;
    brush.volume = 0.4f;
    paint(state, brush, CruiserType::LiquidInk);
}

// A flat brush that pours, as it is shipped, at the speed of most strokes.
void LargeFlatInk(benchmark::State& state)
{
    BrushVariant brush = brush_of(DabType::LiquidInkFlat, float(state.range(0)));
    brush.min_radius_fraction = 0.15f;
    brush.angle_animator = ExpressionSource::Angle;
    brush.feature_size = 4;
    brush.min_feature_size = 1;
    brush.bristle_fraction = 0.65f;
    brush.bristle_random_size = 0.7f;
    brush.bristle_random_volume = 0.6f;
    brush.random_size = brush.random_volume = 0.3f;
    brush.advance = 0.4f;
    brush.smoothness = 0.6f;
    brush.volume = 0.4f;
    brush.min_volume = 1;
    paint(state, brush, CruiserType::LiquidInk, usual);
}

} // namespace

BENCHMARK(Bristles)->Args({20, 46})->Args({40, 20})->Args({100, 20})->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(BristlesOnLayer)->Args({20, 46})->Args({100, 20})->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Oil)->Arg(10)->Arg(40)->Arg(200)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(LiquidInk)->Args({20, 40})->Args({20, 10})->Args({20, 5})->Args({20, 1})->UseRealTime()->Unit(
    benchmark::kMillisecond);
BENCHMARK(LargeFlatInk)->Arg(72)->Arg(144)->UseRealTime()->Unit(benchmark::kMillisecond);
