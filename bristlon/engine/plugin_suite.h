#pragma once

#include "bristlon/engine/color_variability.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/store/store_row.h"

#include <array>

// What a brush plug-in may call and replace. Functions answer 0, or an error code.

// A brush plug-in may take over the stroke; null: the engine's own.
struct StrokeHooks {
    void (*first_point)(PictureRecord* layer, const BrushTrackingState& state) = nullptr;
    void (*next_point)(const BrushTrackingState& state) = nullptr;
    void (*draw_end)() = nullptr;
};

// How the dabs of a plug-in's row procedure reach the pixels.
enum class StoreKind : int16_t {
    Plain = 1,
    Grain = 2,
    Source = 3, // cloned
    GrainAndSource = 4,
    Wet = 5,
    Channel = 6,
    ChannelAndGrain = 7,
    Nothing = 8,
};

struct CloneSourceInfo {
    PictureRecord* source; // may be null
    int16_t offset_h, offset_v;
    bool is_pattern;
};

struct DabBuffer {
    uint32_t* pixels; // as large as the largest dab
    int16_t height, width;
    uint32_t* row; // as wide
};

// The brush as a plug-in sees it: 170 bytes without gaps, numbers in the machine's byte order.
using BrushSnapshot = std::array<uint8_t, 170>;

constexpr int plugin_parameter_error = 0x5041524D; // 'PARM'

// A wrong index, kind or null pointer is refused with `plugin_parameter_error`.
struct AIBrushSuite {
    void* host_first = nullptr; // the application's own entries are left as they are

    int (*get_row_store)(RowStoreProc* row);
    int (*set_store_kind)(RowStoreProc row, StoreKind kind);
    int (*get_store_entry)(StoreDabProc* entry);
    int (*set_store_entry)(StoreDabProc entry);
    int (*get_color_variability)(ColorVariabilityProc* vary);
    int (*set_color_variability)(ColorVariabilityProc vary);
    int (*get_dab_jitter)(bristlon::DabJitterProc* jitter);
    int (*set_dab_jitter)(bristlon::DabJitterProc jitter);
    int (*get_stroke_hooks)(StrokeHooks* hooks);
    int (*set_stroke_hooks)(const StrokeHooks* hooks);
    int (*mask_rect_at)(const DabMask* mask, Point where, Rect* rect);
    int (*nothing)();
    int (*clone_source_info)(CloneSourceInfo* info);
    int (*thread_buffers)(int thread, DabBuffer* buffer);
    int (*paper_run)(int16_t h, int16_t v, int16_t count, uint8_t* grain);
    int (*current_dab_size)(Fixed* size);
    int (*stroke_direction)(Fixed* direction);
    int (*track_clone_source)(Point where);
    int (*update_paper_offset)();
    int (*update_clone_offsets)(Point where, bool full);
    int (*fork_rows)(int first, int end, void (*row)(int row, void* data), void* data); // on several threads
    int (*reset_velocity)();
    int (*eval_expression)(const bristlon::Expression* expression, const BrushTrackingState* state, Fixed* value);
    int (*well_init)(const BrushSavePnt* point, uint32_t color, bool sample_clone, uint32_t* result);
    int (*bleed_step)(Point where, Fixed size, uint32_t carried, float resat, const BrushTrackingState* state);
    int (*carry_color)(const BrushTrackingState* state, uint32_t* color);
    int (*sample_clone_color)(const Fixed* position);
    int (*pattern_walk)(PictureRecord* layer, Point where, const Fixed* position,
                        void (*visit)(Point where, const Fixed* position, void* data), void* data);
    int (*hose_walk)(const Fixed* position, void (*visit)(const Fixed* position, void* data), void* data);

    void* host_second = nullptr;
    int (*snapshot)(BrushSnapshot* record);
    void* host_third = nullptr;
    int (*get_render_rect)(bool (**render)(PictureRecord* document, const Rect* rect));
    int (*set_render_rect)(bool (*render)(PictureRecord* document, const Rect* rect));
};

// Fills the engine's entries.
void Bristlon_qelBrushInit(AIBrushSuite& suite);

namespace bristlon
{

extern StrokeHooks stroke_hooks;

} // namespace bristlon
