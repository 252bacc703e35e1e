#pragma once

#include "bristlon/host/stroke.h"

class IPictureDatabase;

// Where the newest undo step of a document keeps what its picture held, database by database; null: it keeps none.
struct UndoTwins {
    IPictureDatabase* pixels = nullptr;
    IPictureDatabase* second = nullptr;
    IPictureDatabase* depth = nullptr;
    IPictureDatabase* wet = nullptr;
    IPictureDatabase* marker_wet = nullptr;
};

// Rows of pixels, source composited onto destination.
using RowCombineProc = void (*)(uint32_t* destination, const uint32_t* source, int16_t count);

// The databases of a picture, as the sampling functions number them.
enum PictureDatabaseType : int {
    kPixelDatabase = 0,
    kSecondDatabase = 1,
    kWetDatabase = 3,
    kDepthDatabase = 4,
    kDocumentPixels = 5, // the front document under the picture's pixels; 0xFF000000 outside
};

// What the application does for the engine. Every entry is filled. Points are (h, v), in pixels of the
// picture they are asked of; `Fixed` positions have pixel centres at a half. The sampling functions that
// composite layers change process-wide state: the engine calls them from one thread at a time.
struct DauberyGlobalFunctions {
    // Pictures. The int results are 0, or an error code.
    int (*mark_target_modified)();
    int (*prepare_rect_for_undo)(const Rect* rect, PictureRecord* target, int16_t database_type);
    int (*get_picture_size)(PictureRecord* source, int16_t* height, int16_t* width);
    int (*get_picture_pixel_by_type)(PictureRecord* source, int database_type, uint32_t* pixel, int16_t h, int16_t v);
    int (*get_picture_pixel_interpolated)(PictureRecord* source, int database_type, uint32_t* pixel, Fixed h, Fixed v);
    int (*get_picture_row)(PictureRecord* source, int database_type, int16_t h, int16_t v, int16_t count,
                           uint32_t* row);
    int (*put_picture_row)(PictureRecord* target, int database_type, int16_t h, int16_t v, int16_t count,
                           const uint32_t* row);
    int (*track_clone_source)(Point point);

    // How an image-hose cell meets a picture whose pixels carry a mask.
    RowCombineProc RIP_fc_max_mask_flat;
    RowCombineProc RIP_fc_max_mask_norm;
    RowCombineProc RIP_fc_max_mask_inv;
    RowCombineProc RIP_fc_opacity_mask_flat;
    RowCombineProc RIP_fc_opacity_mask_norm;
    RowCombineProc RIP_fc_opacity_mask_inv;

    // Samples. With a `size` of 1.5 or more, the mean of the point and its four neighbours at half the size.
    uint32_t (*get_database_pixel)(PictureRecord* source, int database_type, int16_t h, int16_t v);
    uint32_t (*get_image_pixel)(PictureRecord* source, int16_t h, int16_t v);
    uint32_t (*get_image_pixel_averaged)(PictureRecord* source, int16_t h, int16_t v, Fixed size);
    uint16_t (*get_depth_averaged)(PictureRecord* source, int16_t h, int16_t v, Fixed size);
    uint32_t (*get_composited_pixel_averaged)(PictureRecord* document, int16_t h, int16_t v, Fixed size);
    uint32_t (*get_pattern_pixel)(PictureRecord* pattern, int16_t h, int16_t v);
    uint32_t (*get_composited_pixel)(PictureRecord* document, int16_t h, int16_t v);
    uint32_t (*get_composited_pixel_below)(PictureRecord* document, PictureRecord* stop, int16_t h, int16_t v);
    uint32_t (*sample_pickup_color)(PictureRecord* source, int database_type, int16_t h, int16_t v, Fixed size);
    void (*composite_layer_pixel)(PictureRecord* layer, uint32_t* destination, const uint32_t* source);
    bool (*put_database_pixel)(PictureRecord* target, int database_type, int16_t h, int16_t v, uint32_t value);
    uint32_t (*sample_image_bilinear)(PictureRecord* source, Fixed h, Fixed v);
    uint32_t (*sample_picture_bicubic)(PictureRecord* source, Fixed h, Fixed v);
    uint32_t (*sample_picture_bicubic_clear)(PictureRecord* source, Fixed h, Fixed v); // clear pixels give no colour
    uint32_t (*sample_composited_bilinear)(PictureRecord* document, Fixed h, Fixed v);
    uint32_t (*sample_composited_below_bilinear)(PictureRecord* document, PictureRecord* stop, Fixed h, Fixed v);
    uint32_t (*sample_depth)(PictureRecord* source, Fixed h, Fixed v);
    uint32_t (*sample_image_pixel)(PictureRecord* source, Fixed h, Fixed v);
    void (*get_image_row_extended)(PictureRecord* document, PictureRecord* stop, int16_t v, int16_t h, int16_t count,
                                   uint32_t* row);
    // The two pixels above and the two below a position, and its fractions in 15 bits.
    void (*get_bilinear_neighbours)(PictureRecord* source, int database_type, Fixed h, Fixed v, uint32_t* top,
                                    uint32_t* bottom, int16_t* x_fraction, int16_t* y_fraction);
    bool (*composite_row)(PictureRecord* document, int16_t h, int16_t v, int16_t count, uint32_t* row);

    int16_t (*layer_origin_h)(PictureRecord* layer); // null: what the stroke paints on
    int16_t (*layer_origin_v)(PictureRecord* layer);

    void (*restore_cursor)();
    void (*show_busy_cursor)();
    void (*update_brush_ghost)(int, int, int, int, int, int);
    void (*invalidate_picture_rect)(PictureRecord* target, const Rect* rect); // null: all of it

    void (*prepare_undo_rect)(PictureRecord* document, const Rect* rect, int16_t name);
    void (*prepare_undo_layer_rect)(PictureRecord* document, const Rect* rect, int16_t name);
    void (*finish_undo_step)();
    void (*record_dry_step)();

    void (*set_clone_point)(Point point); // the next destination point that is still to be placed
    void (*reset_impasto_row_cache)();
    bool (*prepare_paint_target)();
    void (*build_gradation_ramp)();
    int16_t (*current_method_category)();
    uint32_t (*blend_bilinear_pixels)(const uint32_t* top, const uint32_t* bottom, int16_t x_fraction,
                                      int16_t y_fraction);

    bool (*progress_update)(float fraction, bool force); // true: stop
    void (*refresh_brush_controller)();
    void (*progress_begin)(const char* title);
    void (*progress_end)();

    void (*load_captured_dab)();
    void (*layer_float_combine_setup)(PictureRecord* layer, int flags); // until this thread composites anything else
    void (*prepare_stroke_undo)();
    void (*show_alert_message)(int16_t number);

    // The paper's grain at the document's own pixels, tiled. Row first.
    void (*get_grain_run)(int16_t v, int16_t h, int16_t count, uint8_t* grain);
    bool (*paper_grain_flag)(); // directional grain

    // Before a tile changes: loads it for writing and, with `undo`, saves what it held in `twin`.
    // True refuses the change. A null `twin` stands for the step's twin of the pixels.
    bool (*touch_tile_for_undo)(IPictureDatabase* database, int16_t column, int16_t row, bool undo,
                                IPictureDatabase* twin);

    void (*stop_alert_text)(const char* text);
    bool (*canvas_render_rect)(PictureRecord* document, const Rect* rect);
    void (*cmyk_preview_color)(uint32_t* color);
    bool (*is_brush_line_mode)();

    // The colour mixer: 400 bytes that a brush took up there, and a grid of 100 x 100 colours.
    void (*clear_mixer_pickup)();
    bool (*get_mixer_pickup)(void* first_copy, void* second_copy, uint8_t* flag);
    void (*set_mixer_pickup)(const void* pickup, uint8_t flag);
    void (*set_mixer_grid)(const uint32_t* colors);
    bool (*mixer_grid_active)();
    uint32_t (*sample_mixer_grid)(float u, float v); // -1 to 1

    bool (*tile_memory_prep)(int64_t bytes);

    void (*stroke_flush_display)();
    void (*stroke_dab_painted)(const Rect* rect, bool painted, bool force);
    double (*map_tilt)(double tilt);
    float* (*max_brush_radius)();

    // Work rows of the liquid ink layer, one set a thread.
    float* (*liquid_ink_thread_floats)();
    uint32_t* (*liquid_ink_thread_buffer_a)();
    uint32_t* (*liquid_ink_thread_buffer_b)();
    int (*liquid_ink_buffer_width)(); // entries of the three above
    uint32_t* (*liquid_ink_thread_buffer_c)();
    int (*liquid_ink_buffer_stride)(); // entries of the last

    UndoTwins (*current_undo_entry)(PictureRecord* document);
    UndoTwins (*current_undo_entry_2)(PictureRecord* document); // of the redo queue
};
