#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/path_commands.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

// Ten thousand spots on a document of 4000 by 3000 pixels, and all of 8000 by 6000.

namespace
{

canvas& document_of(int height, int width)
{
    static const bool started = (RIP_instance().init(), true);
    benchmark::DoNotOptimize(started);
    canvas& made = *new_document(height, width, "", 0x00FFFFFF, false);
    set_current_document(&made);
    return made;
}

canvas& spotted_document()
{
    static canvas* const document = [] {
        constexpr int height = 3000, width = 4000;
        canvas& made = document_of(height, width);
        std::vector<uint8_t> spots(size_t(height) * width);
        std::mt19937 random(7);
        for (int spot = 0; spot < 10000; ++spot) {
            const int radius = 2 + int(random() % 7), h = 10 + int(random() % (width - 20)),
                      v = 10 + int(random() % (height - 20));
            for (int y = -radius; y <= radius; ++y)
                for (int x = -radius; x <= radius; ++x)
                    if (x * x + y * y <= radius * radius)
                        spots[size_t(v + y) * width + size_t(h + x)] = 255;
        }
        select_covered(
            &made, made.Whole(),
            [&spots](int row, int column, int count, uint8_t* coverage) {
                std::copy_n(&spots[size_t(row) * width + size_t(column)], count, coverage);
            },
            SelectionMode::Replace);
        convert_selection_to_path(&made);
        return &made;
    }();
    set_current_document(document);
    return *document;
}

void change_width_of_spots(benchmark::State& state)
{
    canvas& document = spotted_document();
    for (auto _ : state) {
        change_path_width(&document, PathWidth(state.range(0)), 10 * 0x10000);
        state.PauseTiming();
        undo_last(true);
        state.ResumeTiming();
    }
}
BENCHMARK(change_width_of_spots)
    ->ArgName("kind")
    ->Arg(int(PathWidth::Widen))
    ->Arg(int(PathWidth::Contract))
    ->Arg(int(PathWidth::Border))
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void feather_all(benchmark::State& state)
{
    canvas& document = document_of(6000, 8000);
    make_oval_selection(&document, document.Whole(), SelectionMode::Replace);
    for (auto _ : state) {
        feather_selection(&document, 10 * 0x10000);
        state.PauseTiming();
        undo_last(true);
        state.ResumeTiming();
    }
}
BENCHMARK(feather_all)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

} // namespace
