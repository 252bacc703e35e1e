#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "riplib/rip.h"

// Rows of a picture that lies in memory, beside plain copies of as many bytes from as large a block.

namespace
{

constexpr int row_length = 2000;
constexpr int rows = 2000;

IPictureDatabase& full_picture()
{
    static IPictureDatabase* const picture = [] {
        IPictureDatabase* made = RIP_instance().CreatePictureDatabase(row_length, rows, 0);
        std::vector<uint32_t> row(row_length);
        for (int v = 0; v < rows; v++) {
            row[0] = uint32_t(v);
            made->pb_put(v, 0, row_length, row.data());
        }
        return made;
    }();
    return *picture;
}

void count_bytes(benchmark::State& state)
{
    state.SetBytesProcessed(state.iterations() * row_length * 4);
}

template <class Step>
void each_row(benchmark::State& state, Step step)
{
    std::vector<uint32_t> buffer(row_length);
    int v = 0;
    for (auto _ : state) {
        step(v, buffer.data());
        benchmark::ClobberMemory();
        v = v + 1 == rows ? 0 : v + 1;
    }
    count_bytes(state);
}

void copy_out(benchmark::State& state)
{
    static const std::vector<uint32_t> block(row_length * rows, 1);
    each_row(state, [&](int v, uint32_t* row) { std::memcpy(row, &block[size_t(v * row_length)], row_length * 4); });
}

void copy_in(benchmark::State& state)
{
    static std::vector<uint32_t> block(row_length * rows, 1);
    each_row(state, [&](int v, uint32_t* row) { std::memcpy(&block[size_t(v * row_length)], row, row_length * 4); });
}

void pb_get(benchmark::State& state)
{
    const IPictureDatabase& picture = full_picture();
    each_row(state, [&](int v, uint32_t* row) { picture.pb_get(v, 0, row_length, row); });
}

void pb_put(benchmark::State& state)
{
    IPictureDatabase& picture = full_picture();
    each_row(state, [&](int v, uint32_t* row) { picture.pb_put(v, 0, row_length, row); });
}

// Every thread stays in a row of tiles of its own.
void pb_get_separate_tiles(benchmark::State& state)
{
    const IPictureDatabase& picture = full_picture();
    const int first = state.thread_index() * tile_size;
    each_row(state, [&](int v, uint32_t* row) { picture.pb_get(first + v % tile_size, 0, row_length, row); });
}

void pb_put_separate_tiles(benchmark::State& state)
{
    IPictureDatabase& picture = full_picture();
    const int first = state.thread_index() * tile_size;
    each_row(state, [&](int v, uint32_t* row) { picture.pb_put(first + v % tile_size, 0, row_length, row); });
}

} // namespace

BENCHMARK(copy_out);
BENCHMARK(pb_get);
BENCHMARK(copy_in);
BENCHMARK(pb_put);
BENCHMARK(pb_get_separate_tiles)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(pb_put_separate_tiles)->Threads(1)->Threads(8)->UseRealTime();
