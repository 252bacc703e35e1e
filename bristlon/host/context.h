#pragma once

#include "bristlon/host/brush_state.h"
#include "bristlon/host/stroke.h"

struct BrushVariant;
struct CBrush;
struct DabMask;
struct DabRecord;
struct DynamicBrushShared;
struct DynamicBrushTable;
struct channel_item;

// Stores one dab of a shape at a point: the whole pixel `where`, and the exact place `position` (x, y; 16.16).
using StoreDabProc = void (*)(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                              BrushStateRec* state);

enum class BrushCMPMessage {
    WorksInHLS = 1, // whether `color` is 0xHHLLSS00 instead of 0x00RRGGBB
    IsActive = 2,
    Vary = 3, // change the colour; true when it changed
};
using ColorVariabilityProc = bool (*)(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color);

// The application's own variables, as the engine reaches them. The engine copies the record once, so every
// pointer stays valid to the end of the program; "written" marks what the engine stores into.
struct DauberyGlobalContext {
    void* main_window = nullptr;
    void* app_instance = nullptr;

    Handle* color_set = nullptr; // of `ColorSetEntry`; an empty handle: no set
    int16_t* color_set_count = nullptr;

    // Clone points of the source and of the destination, up to four, as (h, v).
    double (*clone_src_points)[2] = nullptr;
    double (*clone_dst_points)[2] = nullptr;
    int16_t* clone_dst_points_pending = nullptr; // written; the mapping holds once it is 0
    int16_t* clone_offset_h = nullptr;           // written; source minus destination
    int16_t* clone_offset_v = nullptr;
    int16_t* clone_src_h = nullptr; // four of each
    int16_t* clone_src_v = nullptr;
    int16_t* clone_dst_h = nullptr;
    int16_t* clone_dst_v = nullptr;
    int16_t* clone_base_offset_h = nullptr; // written; the offset before jitter
    int16_t* clone_base_offset_v = nullptr;
    int16_t* clone_src_points_placed = nullptr; // written
    int16_t* clone_points_needed = nullptr;     // by the clone type: 0 to 4
    bool* clone_offset_by_direction = nullptr;

    // The paper: 8-bit grain, tiled over the document.
    int16_t* paper_offset_h = nullptr; // written; where the current dab's paper starts
    int16_t* paper_offset_v = nullptr;
    int16_t* paper_width = nullptr;
    int16_t* paper_height = nullptr;
    int16_t* paper_row_bytes = nullptr;
    int16_t* paper_position_v = nullptr; // the user's
    int16_t* paper_position_h = nullptr;
    uint8_t* paper_grain_min = nullptr;
    uint8_t* paper_grain_max = nullptr;
    uint8_t* paper_grain_median = nullptr;

    int16_t* captured_dab_height = nullptr;
    int16_t* captured_dab_width = nullptr;

    // The prebuilt dabs, all written by the engine.
    int16_t* dab_size_steps = nullptr;
    int16_t* dab_angle_steps = nullptr;
    int16_t* dab_squeeze_steps = nullptr;
    int16_t* dab_height = nullptr; // of the largest
    int16_t* dab_width = nullptr;
    Rect* well_buff_rect = nullptr; // all of them around their centres

    uint32_t* main_color_hls = nullptr; // 0xHHLLSS00; changed while a dab is laid
    uint32_t* main_color = nullptr;     // 0x00RRGGBB; likewise
    uint32_t* secondary_color = nullptr;

    int16_t* dab_table_count = nullptr; // written
    uint32_t* last_flush_ticks = nullptr;
    bool* use_mmx = nullptr;
    int16_t* app_res_file = nullptr;
    int16_t* base_res_file = nullptr;
    bool* preserve_transparency = nullptr;
    bool* pick_up_underlying_color = nullptr;

    Fixed* current_dab_size = nullptr;                            // written
    uint32_t* carried_color = nullptr;                            // written; what the brush took up so far
    Fixed* stroke_direction = nullptr;                            // written; radians
    uint32_t** gradation_ramp = nullptr;                          // 4097 colours or more
    ColorVariabilityProc* color_variability_proc_saved = nullptr; // written
    ColorVariabilityProc* color_variability_proc = nullptr;       // written
    StoreDabProc* store_dab_proc = nullptr;                       // written
    DynamicBrushShared** dynamic_brush_slot = nullptr;            // written once
    DabRecord*** dab_table = nullptr; // written; by squeeze step, angle step and, fastest, size step
    uint8_t** paper_grain = nullptr;
    DynamicBrushTable** dynamic_brush_table = nullptr; // written once

    // Pictures come through functions, since the application keeps them as classes of its own.
    PictureRecord* (*clone_source)() = nullptr; // may give null
    PictureRecord* (*clone_look)() = nullptr;   // the same, with the layers of a document in its pixels; main thread
    PictureRecord* (*stroke_layer)() = nullptr; // what the stroke paints on: a layer, or the document itself
    PictureRecord* (*stroke_document)() = nullptr;
    PictureRecord* (*current_document)() = nullptr;
    channel_item* (*selected_channel)() = nullptr; // of the current document; may give null
    Fixed (*view_rotation)() = nullptr;            // of the stroke's document in its window, radians
    channel_item** paint_target_node = nullptr;    // the channel that was selected when the stroke began; may be null
    bool* stroke_undo_on = nullptr;
    BrushStateRec* brush_state = nullptr;
    BrushVariant* current_variant = nullptr; // written
    BrushVariant* applied_variant = nullptr; // written; `radius` 0 marks dabs that were not built
    bool* batch_painting = nullptr;          // written; the program paints, not the pen
    Fixed* brush_tracking_power = nullptr;
    Fixed* brush_tracking_scale = nullptr;
};
