#include <benchmark/benchmark.h>

#include <array>
#include <string>

#include "platform/renderer/density_tables.h"
#include "riplib/rip.h"

// Runs of one tile's width, of colours and transparencies of every kind.

namespace
{

constexpr int run_length = 240;

struct Method {
    int number;
    const char* name;
};

constexpr Method methods[] = {
    {8, "normal"},      {11, "multiply"}, {12, "screen"},     {13, "overlay"},       {14, "soft_light"},
    {15, "hard_light"}, {17, "darken"},   {18, "lighten"},    {19, "difference"},    {3, "invert"},
    {9, "dissolve"},    {5, "luminance"}, {1, "density"},     {25, "density_blend"}, {2, "colour_hls"},
    {6, "lightness"},   {21, "hue"},      {22, "saturation"}, {23, "colour"},        {24, "value"},
};

void combine(benchmark::State& state, int method, uint16_t opacity, bool mask, bool transparent)
{
    RIP_instance().SetAbsorbtionDensityTables(getAbsorptionTable(), getDensityTable());
    RIP_instance().float_combine_setup(opacity, false, method, true, false, mask, false, transparent);
    const CombineProc procedure = RIP_instance().GetFloatCombineProc();
    std::array<uint32_t, run_length> below, above;
    for (int i = 0; i < run_length; i++) {
        below[size_t(i)] = uint32_t(i) * 2654435761u;
        above[size_t(i)] = uint32_t(i) * 2246822519u;
    }
    for (auto _ : state) {
        procedure(below.data(), above.data(), run_length);
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * run_length);
}

const bool registered = [] {
    for (const Method& method : methods) {
        const std::string name = method.name;
        benchmark::RegisterBenchmark((name + "/full").c_str(), combine, method.number, 0xFFFF, false, false);
        benchmark::RegisterBenchmark((name + "/partial").c_str(), combine, method.number, 0x8000, false, false);
        benchmark::RegisterBenchmark((name + "/mask").c_str(), combine, method.number, 0x8000, true, false);
        benchmark::RegisterBenchmark((name + "/transparent").c_str(), combine, method.number, 0x8000, false, true);
    }
    return true;
}();

} // namespace
