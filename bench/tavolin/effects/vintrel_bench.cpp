#include "bench/tavolin/effects/photograph.h"

#include "tavolin/effects/vintrel/vintrel_apply.h"

// Programs of the colour transform, on the same picture.

namespace
{

constexpr auto red = VintrelType::FirstChannel, green = VintrelType(int(red) + 1), hue = VintrelType(int(red) + 7);

void run(benchmark::State& state, std::initializer_list<VintrelType> types)
{
    photograph();
    VintrelTokens row;
    for (const VintrelType type : types)
        row.push_back({type, 2048});
    const VintrelProgram program = vintrel_compile(row).program;
    for (auto _ : state)
        run_vintrel(program, *VintrelTargets::Find(), 1);
    state.SetItemsProcessed(state.iterations() * 4000 * 3000);
}

void vintrel_arithmetic(benchmark::State& state)
{
    run(state, {red, VintrelType::Assign, red, VintrelType::Multiply, VintrelType::Number, VintrelType::Add, green,
                VintrelType::Multiply, VintrelType::Number});
}

void vintrel_hues_and_waves(benchmark::State& state)
{
    run(state, {hue, VintrelType::AssignSum, VintrelType::Wave, VintrelType::Open, VintrelType::Distance,
                VintrelType::Add, VintrelType::Direction, VintrelType::Close});
}

BENCHMARK(vintrel_arithmetic)->Unit(benchmark::kMillisecond);
BENCHMARK(vintrel_hues_and_waves)->Unit(benchmark::kMillisecond);

} // namespace
