#include "nxcore/memory/allocator.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

namespace
{

// A run of blocks that are alive together, as lists and strings are.
template <void* (*ALLOCATE)(size_t), void (*FREE)(void*)>
void allocate_and_free(benchmark::State& state)
{
    void* blocks[100];
    for (auto _ : state) {
        for (void*& block : blocks)
            benchmark::DoNotOptimize(block = ALLOCATE(64));
        for (void* block : blocks)
            FREE(block);
    }
    state.SetItemsProcessed(state.iterations() * std::size(blocks));
}

BENCHMARK(allocate_and_free<Nxmalloc, Nxfree>)->Name("program")->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(allocate_and_free<std::malloc, std::free>)->Name("system")->Threads(1)->Threads(8)->UseRealTime();

} // namespace
