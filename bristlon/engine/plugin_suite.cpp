#include "bristlon/engine/plugin_suite.h"

#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/brush_snapshot.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/pattern_copies.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/store_entries.h"
#include "bristlon/store/tile_rows.h"
#include "bristlon/store/well.h"

#include <cstring>
#include <omp.h>

using namespace bristlon;

namespace bristlon
{

StrokeHooks stroke_hooks;

} // namespace bristlon

namespace
{

constexpr int good = 0;

bool (*render_rect)(PictureRecord*, const Rect*) = nullptr; // null: the application's

struct StoreWay {
    StoreDabProc entry;
    TileStoreProc tile;
};

constexpr StoreWay store_ways[] = {
    {store_dab_image, tile_rows_plain},
    {store_dab_image, tile_rows_grain},
    {store_dab_clone, tile_rows_source},
    {store_dab_clone, tile_rows_grain_source},
    {wet_store, tile_rows_wet},
    {store_dab_channel, tile_rows_channel},
    {store_dab_channel, tile_rows_channel_grain},
    {paint_no_dab, paint_no_tile},
};

int set_store_kind(RowStoreProc row, StoreKind kind)
{
    const int way = int(kind) - 1;
    if (way < 0 || way >= int(std::size(store_ways)))
        return plugin_parameter_error;
    *context.store_dab_proc = store_ways[way].entry;
    store_chain.tile = store_ways[way].tile;
    if (!row)
        return plugin_parameter_error;
    store_chain.row = row;
    keep_plugin_method(store_ways[way].entry, store_ways[way].tile, row);
    return good;
}

int clone_source_info(CloneSourceInfo* info)
{
    PictureRecord* source = context.clone_source();
    *info = {source, *context.clone_offset_h, *context.clone_offset_v, source && source->wrap_on};
    return good;
}

// Each thread's own, made when it is asked for.
int thread_buffers(int thread, DabBuffer* buffer)
{
    static std::vector<std::vector<uint32_t>> buffers{size_t(omp_get_max_threads())};
    if (thread < 0 || size_t(thread) >= buffers.size() || !buffer)
        return plugin_parameter_error;
    const int16_t height = *context.dab_height, width = *context.dab_width;
    const size_t size = size_t(height) * size_t(width);
    buffers[size_t(thread)].resize(size + size_t(width));
    *buffer = {buffers[size_t(thread)].data(), height, width, &buffers[size_t(thread)][size]};
    return good;
}

int copy_paper_run(int16_t h, int16_t v, int16_t count, uint8_t* grain)
{
    if (count < 0 || !grain)
        return plugin_parameter_error;
    if (const uint8_t* paper = paper_run(h, v, count, grain); paper != grain)
        std::memcpy(grain, paper, size_t(count));
    return good;
}

int fork_plugin_rows(int first, int end, void (*row)(int row, void* data), void* data)
{
#pragma omp parallel for schedule(static)
    for (int i = first; i < end; ++i)
        row(i, data);
    return good;
}

int walk_hose_copies(const Fixed* position, void (*visit)(const Fixed* position, void* data), void* data)
{
    const Point where = {int16_t(position[1] >> 16), int16_t(position[0] >> 16)};
    for_pattern_copies(context.stroke_layer(), where, position, [=](Point, const Fixed* there) { visit(there, data); });
    return good;
}

} // namespace

void Bristlon_qelBrushInit(AIBrushSuite& suite)
{
    suite.get_row_store = [](RowStoreProc* row) { return *row = store_chain.row, good; };
    suite.set_store_kind = set_store_kind;
    suite.get_store_entry = [](StoreDabProc* entry) { return *entry = *context.store_dab_proc, good; };
    suite.set_store_entry = [](StoreDabProc entry) {
        return entry ? (*context.store_dab_proc = entry, good) : plugin_parameter_error;
    };
    suite.get_color_variability = [](ColorVariabilityProc* vary) {
        return *vary = *context.color_variability_proc, good;
    };
    suite.set_color_variability = [](ColorVariabilityProc vary) {
        return *context.color_variability_proc = vary, good;
    };
    suite.get_dab_jitter = [](DabJitterProc* jitter) { return *jitter = dab_jitter_proc, good; };
    suite.set_dab_jitter = [](DabJitterProc jitter) { return dab_jitter_proc = jitter, good; };
    suite.get_stroke_hooks = [](StrokeHooks* hooks) { return *hooks = stroke_hooks, good; };
    suite.set_stroke_hooks = [](const StrokeHooks* hooks) {
        return stroke_hooks = hooks ? *hooks : StrokeHooks{}, good;
    };
    suite.mask_rect_at = [](const DabMask* mask, Point where, Rect* rect) {
        return mask ? (*rect = mask->RectAt(where), good) : plugin_parameter_error;
    };
    suite.nothing = [] { return good; };
    suite.clone_source_info = clone_source_info;
    suite.thread_buffers = thread_buffers;
    suite.paper_run = copy_paper_run;
    suite.current_dab_size = [](Fixed* size) { return *size = *context.current_dab_size, good; };
    suite.stroke_direction = [](Fixed* direction) { return *direction = *context.stroke_direction, good; };
    suite.track_clone_source = [](Point where) { return host.track_clone_source(where); };
    suite.update_paper_offset = [] { return update_paper_offset(), good; };
    suite.update_clone_offsets = [](Point where, bool full) { return update_clone_offsets(where, full), good; };
    suite.fork_rows = fork_plugin_rows;
    suite.reset_velocity = [] { return reset_velocity(), good; };
    suite.eval_expression = [](const Expression* expression, const BrushTrackingState* state, Fixed* value) {
        return *value = eval_expression(*expression, *state), good;
    };
    suite.well_init = [](const BrushSavePnt* point, uint32_t color, bool sample_clone, uint32_t* result) {
        return *result = well_init(point, color, sample_clone), good;
    };
    suite.bleed_step = [](Point where, Fixed size, uint32_t carried, float resat, const BrushTrackingState* state) {
        return bleed_step(where, size, carried, resat, *state), good;
    };
    suite.carry_color = [](const BrushTrackingState* state, uint32_t* color) {
        return *color = carry_color(*state), good;
    };
    suite.sample_clone_color = [](const Fixed* position) {
        return context.clone_source() ? (sample_clone_color(position), good) : plugin_parameter_error;
    };
    suite.pattern_walk = [](PictureRecord* layer, Point where, const Fixed* position,
                            void (*visit)(Point, const Fixed*, void*), void* data) {
        for_pattern_copies(layer, where, position, [=](Point copy, const Fixed* there) { visit(copy, there, data); });
        return good;
    };
    suite.hose_walk = walk_hose_copies;
    suite.snapshot = [](BrushSnapshot* record) { return *record = snapshot_brush_state(), good; };
    suite.get_render_rect = [](bool (**render)(PictureRecord*, const Rect*)) {
        return *render = render_rect ? render_rect : host.canvas_render_rect, good;
    };
    suite.set_render_rect = [](bool (*render)(PictureRecord*, const Rect*)) { return render_rect = render, good; };
}
