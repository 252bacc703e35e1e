#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/resampling.h"

#include "riplib/picture_database.h"

#include <benchmark/benchmark.h>

// A document of 4000 by 3000 pixels with ten full layers, in a window of 1920 by 1080.

namespace
{

struct WindowView : DocumentView {
    explicit WindowView(canvas& shown) : document(shown) { shown.view = this; }
    canvas* GetPicture() const override { return &document; }
    bool Invalidate() override { return true; }
    void InvalidateWindowRect(const Rect&) override {}
    void ShowPixels(const Rect&, const uint32_t* pixels) override { benchmark::DoNotOptimize(*pixels); }
    void DrawMarks() override {}
    void UpdateTitle() override {}
    void PictureResized() override {}
    canvas& document;
};

canvas& painting()
{
    static canvas* document = [] {
        RIP_instance().init();
        canvas* made = new_document(3000, 4000, "", 0x00FFFFFF, false);
        set_current_document(made);
        std::vector<uint32_t> row(4000);
        for (int i = 0; i < 10; ++i) {
            layer* painted = new_layer(3000, 4000, 0xFFFFFFFF);
            painted->bounds = made->bounds;
            painted->opacity = 0xFFFF;
            painted->masking_on = true;
            for (int v = 0; v < 3000; ++v) {
                for (int h = 0; h < 4000; ++h)
                    row[h] = uint32_t(h * 7 + v * 13 + i * 99) % 255 << 24 | uint32_t(h * v * (i + 1) & 0xFFFFFF);
                painted->pixels->pb_put(v, 0, 4000, row.data());
            }
            put_layer(*painted, top_of(*made));
        }
        new WindowView(*made);
        return made;
    }();
    return *document;
}

canvas& painting_at(Fixed zoom)
{
    canvas& document = painting();
    DocumentViewState& view = document.view_state;
    view.content_rect = {0, 0, 1080, 1920};
    view.zoom = zoom;
    set_view_mapping(view.mapping, {2000 << 16, 1500 << 16}, {960 << 16, 540 << 16}, zoom, {});
    return document;
}

void redraw(benchmark::State& state)
{
    canvas& document = painting_at(Fixed(state.range(0) * 65536 / 100));
    for (auto _ : state)
        canvas_render_rect(&document, nullptr);
}
BENCHMARK(redraw)
    ->ArgName("percent")
    ->Arg(28)
    ->Arg(80)
    ->Arg(100)
    ->Arg(400)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void redraw_a_dab(benchmark::State& state)
{
    canvas& document = painting_at(0x10000);
    const Rect changed = {1400, 1900, 1464, 1964};
    for (auto _ : state)
        canvas_render_rect(&document, &changed);
}
BENCHMARK(redraw_a_dab)->Unit(benchmark::kMicrosecond)->UseRealTime();

void resample_to_half(benchmark::State& state)
{
    canvas& document = painting();
    ResampleJob job;
    job.source_height = 3000;
    job.source_width = 4000;
    job.height = 1500;
    job.width = 2000;
    for (auto _ : state) {
        int row = 0;
        resample_rows(
            job, [&](uint32_t* pixels) { document.pixels->pb_get(row++, 0, 4000, pixels); },
            [](const uint32_t* pixels) {
                benchmark::DoNotOptimize(*pixels);
                return true;
            });
    }
}
BENCHMARK(resample_to_half)->Unit(benchmark::kMillisecond);

} // namespace
