#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/wide_string.h"

#include <benchmark/benchmark.h>

namespace
{

// A name as toolbox code puts it together. The fixed kinds need no heap block for it.
template <class String>
void build_name(benchmark::State& state)
{
    for (auto _ : state) {
        String name("Variant of the brush that was chosen last");
        name += ' ';
        for (uint16_t digit = '0'; digit <= '9'; digit++)
            name += digit;
        benchmark::DoNotOptimize(name.StrGet());
    }
}

BENCHMARK(build_name<TNxString255>)->Name("fixed byte string");
BENCHMARK(build_name<TNxDynamicString>)->Name("dynamic byte string");

void join_paths(benchmark::State& state)
{
    const TNxStringUTF8 folder(L"/usr/share/tavolin/Resources/11.2/");
    const TNxStringUTF8 name(L"ApplicationDefaults.xml");
    for (auto _ : state)
        benchmark::DoNotOptimize(folder + name);
}

BENCHMARK(join_paths)->Name("join wide strings");

} // namespace
