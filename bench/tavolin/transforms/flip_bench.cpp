#include "bench/tavolin/effects/photograph.h"

#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"

// What moves all pixels of the photograph, and gives it another canvas; the argument: with a layer above it.

namespace
{

template <class Command>
void change_and_undo(benchmark::State& state, const Command& command)
{
    canvas& document = photograph();
    layer* const above = state.range(0) ? new_layer_for_rect(&document, document.Whole(), 0x80FF0000) : nullptr;
    if (above)
        put_layer(*above, top_of(document));
    for (auto _ : state) {
        command();
        state.PauseTiming();
        undo_last(true);
        state.ResumeTiming();
    }
    if (above) {
        take_layer_out(*above);
        release_cruiser(above);
    }
}

void flip(benchmark::State& state)
{
    change_and_undo(state, flip_canvas_horizontal);
}

void turn_by_a_quarter(benchmark::State& state)
{
    change_and_undo(state, [] { rotate_canvas(90); });
}

void crop(benchmark::State& state)
{
    change_and_undo(state, [] { set_canvas_area(&photograph(), {100, 100, 2900, 3900}); });
}

BENCHMARK(flip)->ArgName("layers")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(turn_by_a_quarter)->ArgName("layers")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(crop)->ArgName("layers")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
