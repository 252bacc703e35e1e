// Look-up of one resource among 50 and among 5,000: both should take the same time.
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace
{

constexpr OSType kPaper = 'PAPR';

void FindResource(benchmark::State& state)
{
    const auto count = int16_t(state.range(0));
    const std::wstring path = L"/tmp/resources-bench";
    CreateResFileW(path);
    const int16_t file = OpenResFileW(path, kChangeResources);
    const uint8_t no_name = 0;
    for (int16_t id = 0; id < count; ++id)
        AddResource(NewHandle(16), kPaper, id, &no_name);
    int16_t id = 0;
    for (auto _ : state) {
        id = int16_t((id + 37) % count);
        benchmark::DoNotOptimize(GetResource(kPaper, id));
    }
    CloseResFile(file);
    std::remove("/tmp/resources-bench");
}

BENCHMARK(FindResource)->Arg(50)->Arg(5000);

} // namespace
