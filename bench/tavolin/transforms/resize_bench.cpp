#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/undo/undo_commands.h"

#include <benchmark/benchmark.h>

#include <vector>

// A document of 4000 by 3000 pixels with ten full layers.

namespace
{

canvas& painting()
{
    static canvas* const document = [] {
        constexpr int width = 4000, height = 3000;
        RIP_instance().init();
        canvas* const made = new_document(height, width, "", 0x00FFFFFF, false);
        set_current_document(made);
        std::vector<uint32_t> row(width);
        for (int i = 0; i < 10; ++i) {
            layer* const painted = new_layer(height, width, 0xFFFFFFFF);
            painted->bounds = made->bounds;
            for (int v = 0; v < height; ++v) {
                for (int h = 0; h < width; ++h)
                    row[size_t(h)] =
                        uint32_t(h * 7 + v * 13 + i * 99) % 255 << 24 | uint32_t(h * v * (i + 1) & 0xFFFFFF);
                painted->pixels->pb_put(v, 0, width, row.data());
            }
            put_layer(*painted, top_of(*made));
        }
        return made;
    }();
    return *document;
}

void resize_ten_layers(benchmark::State& state)
{
    canvas& document = painting();
    for (auto _ : state) {
        if (!resize_document(document, double(state.range(0)) / 100))
            state.SkipWithError("refused");
        state.PauseTiming();
        undo_last(true);
        state.ResumeTiming();
    }
}
BENCHMARK(resize_ten_layers)->ArgName("percent")->Arg(50)->Arg(150)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
