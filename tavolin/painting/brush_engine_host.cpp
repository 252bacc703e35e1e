#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/brushes/dab_preview.h"
#include "tavolin/engine/clone_points.h"

#include "bristlon/engine/engine.h"
#include "bristlon/store/clone.h"
#include "platform/renderer/density_tables.h"
#include "platform/toolbox/resources.h"
#include "riplib/rip.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/brushes/captured_dab.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/tilt_mapping.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/painting/colour_pickup.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/painting/engine_pictures.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/painting/stroke_options.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/brush_feedback.h"

namespace
{

picture* as_picture(PictureRecord* record)
{
    return static_cast<picture*>(record);
}

canvas* as_document(PictureRecord* record)
{
    return static_cast<canvas*>(record);
}

// --- Variables of the program

void add_colours(DauberyGlobalContext& context)
{
    static int16_t& set_count = current_colour_set().count;
    context.color_set = &current_colour_set().entries;
    context.color_set_count = &set_count;
    context.main_color_hls = &current_colors().main.hls;
    context.main_color = &current_colors().main.chosen;
    context.secondary_color = &current_colors().additional.chosen;
    context.gradation_ramp = &gradation_ramp();
}

void add_clone_points(DauberyGlobalContext& context)
{
    ClonePointState& points = clone_points();
    context.clone_src_points = points.source_points;
    context.clone_dst_points = points.destination_points;
    context.clone_dst_points_pending = &points.destinations_pending;
    context.clone_offset_h = &points.offset_h;
    context.clone_offset_v = &points.offset_v;
    context.clone_src_h = points.source_h;
    context.clone_src_v = points.source_v;
    context.clone_dst_h = points.destination_h;
    context.clone_dst_v = points.destination_v;
    context.clone_base_offset_h = &points.base_offset_h;
    context.clone_base_offset_v = &points.base_offset_v;
    context.clone_src_points_placed = &points.source_index;
    context.clone_points_needed = &points.point_count;
    context.clone_offset_by_direction = &engine_state().offset_by_direction;
    context.clone_source = []() -> PictureRecord* { return clone_points().clone_source; };
    context.clone_look = []() -> PictureRecord* { return clone_source_look(); };
}

void add_paper(DauberyGlobalContext& context)
{
    PaperRecord& paper = get_current_paper();
    context.paper_offset_h = &engine_state().paper_offset_h;
    context.paper_offset_v = &engine_state().paper_offset_v;
    context.paper_width = &paper.width;
    context.paper_height = &paper.height;
    context.paper_row_bytes = &paper.row_stride;
    context.paper_position_v = &paper.offset_v;
    context.paper_position_h = &paper.offset_h;
    context.paper_grain_min = &paper.grain_min;
    context.paper_grain_max = &paper.grain_max;
    context.paper_grain_median = &paper.grain_median;
    context.paper_grain = &paper.grain;
}

void add_stroke(DauberyGlobalContext& context)
{
    StrokeState& stroke = stroke_state();
    context.last_flush_ticks = &stroke.last_flush_ticks;
    context.carried_color = &stroke.well_colour;
    context.stroke_direction = &stroke.direction;
    context.paint_target_node = &stroke.edit_channel;
    context.stroke_undo_on = &stroke.undo_prepared;
    context.batch_painting = &stroke.replaying_list;
    context.stroke_layer = []() -> PictureRecord* { return stroke_state().PictureForEngine(); };
    context.stroke_document = []() -> PictureRecord* { return stroke_state().stroke_document; };
    context.current_document = []() -> PictureRecord* { return current_document(); };
    context.selected_channel = []() -> channel_item* {
        const canvas* const document = current_document();
        return document ? document->current_channel_item : nullptr;
    };
    context.view_rotation = [] { return stroke_view_rotation(stroke_state().stroke_document); };
}

void add_brush(DauberyGlobalContext& context)
{
    EngineState& engine = engine_state();
    context.current_variant = &engine.current_variant;
    context.applied_variant = &engine.applied_variant;
    engine.brush_state.absorption_table = getAbsorptionTable();
    engine.brush_state.density_table = getDensityTable();
    context.brush_state = &engine.brush_state;
    context.captured_dab_height = &engine.captured_dab.height;
    context.captured_dab_width = &engine.captured_dab.width;
    context.dab_table = &engine.dabs.table;
    context.dab_table_count = &engine.dabs.count;
    context.dab_size_steps = &engine.dabs.size_steps;
    context.dab_angle_steps = &engine.dabs.angle_steps;
    context.dab_squeeze_steps = &engine.dabs.squeeze_steps;
    context.dab_height = &engine.dabs.height;
    context.dab_width = &engine.dabs.width;
    context.well_buff_rect = &engine.well_rect;
    context.current_dab_size = &engine.dab_size;
    context.color_variability_proc_saved = &engine.color_variability_proc_saved;
    context.color_variability_proc = &engine.color_variability_proc;
    context.store_dab_proc = &engine.store_dab_proc;
    context.dynamic_brush_slot = &engine.dynamic_brush;
    context.dynamic_brush_table = &engine.dynamic_brushes;
    context.use_mmx = &engine.use_mmx;
    context.preserve_transparency = &engine.preserve_transparency;
    context.pick_up_underlying_color = &engine.pick_up_underlying_color;
    context.brush_tracking_power = &engine.tracking_power;
    context.brush_tracking_scale = &engine.tracking_scale;

    static int16_t resource_file;
    resource_file = CurResFile();
    context.app_res_file = &resource_file;
    context.base_res_file = &resource_file;
}

// --- Services of the program

// Marks the place in the clone source that the brush samples, while the pen paints.
int track_clone_source(Point point)
{
    const StrokeState& stroke = stroke_state();
    if (stroke.replaying_list || !clone_points().clone_source)
        return 0;
    point.h += paint_target_origin_h(stroke.paint_picture);
    point.v += paint_target_origin_v(stroke.paint_picture);
    Point place;
    map_clone_point(&point, &place);
    show_clone_source_marker(place.h, place.v);
    return 0;
}

void add_plugin_access(DauberyGlobalFunctions& functions)
{
    functions.mark_target_modified = plugin_mark_document_modified;
    functions.prepare_rect_for_undo = plugin_touch_tiles;
    functions.get_picture_size = plugin_picture_size;
    functions.get_picture_pixel_by_type = plugin_get_pixel;
    functions.get_picture_pixel_interpolated = plugin_sample_pixel;
    functions.get_picture_row = plugin_get_row;
    functions.put_picture_row = plugin_put_row;
    functions.track_clone_source = track_clone_source;
}

template <CombineProc combine>
void combine_row(uint32_t* destination, const uint32_t* source, int16_t count)
{
    combine(destination, source, count);
}

void add_combining(DauberyGlobalFunctions& functions)
{
    functions.RIP_fc_max_mask_flat = combine_row<RIP_fc_max_mask_flat>;
    functions.RIP_fc_max_mask_norm = combine_row<RIP_fc_max_mask_norm>;
    functions.RIP_fc_max_mask_inv = combine_row<RIP_fc_max_mask_inv>;
    functions.RIP_fc_opacity_mask_flat = combine_row<RIP_fc_opacity_mask_flat>;
    functions.RIP_fc_opacity_mask_norm = combine_row<RIP_fc_opacity_mask_norm>;
    functions.RIP_fc_opacity_mask_inv = combine_row<RIP_fc_opacity_mask_inv>;
    functions.composite_layer_pixel = [](PictureRecord* layer, uint32_t* destination, const uint32_t* source) {
        combine_layer_pixel(as_picture(layer), destination, source);
    };
    functions.layer_float_combine_setup = [](PictureRecord* layer, int flags) {
        layer_float_combine_setup(as_picture(layer), flags != 0);
    };
    functions.blend_bilinear_pixels = [](const uint32_t* top, const uint32_t* bottom, int16_t x, int16_t y) {
        return lerp_pixel_quad(top, bottom, x, y);
    };
}

void add_sampling(DauberyGlobalFunctions& functions)
{
    functions.get_database_pixel = [](PictureRecord* source, int plane, int16_t h, int16_t v) {
        return picture_get_database_pixel(source, plane, h, v);
    };
    functions.get_image_pixel = [](PictureRecord* source, int16_t h, int16_t v) {
        return picture_get_pixel(source, h, v);
    };
    functions.get_pattern_pixel = functions.get_image_pixel;
    functions.get_image_pixel_averaged = [](PictureRecord* source, int16_t h, int16_t v, Fixed size) {
        return average_pixel_cross(source, h, v, size);
    };
    functions.get_depth_averaged = [](PictureRecord* source, int16_t h, int16_t v, Fixed size) {
        return uint16_t(average_depth_cross(source, h, v, size));
    };
    functions.put_database_pixel = [](PictureRecord* target, int plane, int16_t h, int16_t v, uint32_t value) {
        return picture_set_database_pixel(target, plane, h, v, value);
    };
    functions.sample_image_bilinear = [](PictureRecord* source, Fixed h, Fixed v) {
        return sample_picture_bilinear(source, h, v);
    };
    functions.sample_image_pixel = functions.sample_image_bilinear;
    functions.sample_picture_bicubic = [](PictureRecord* source, Fixed h, Fixed v) {
        return sample_picture_bicubic(source, h, v);
    };
    functions.sample_picture_bicubic_clear = [](PictureRecord* source, Fixed h, Fixed v) {
        return sample_picture_bicubic_clear(source, h, v);
    };
    functions.sample_depth = [](PictureRecord* source, Fixed h, Fixed v) { return sample_picture_pixel(source, h, v); };
    functions.get_bilinear_neighbours = [](PictureRecord* source, int plane, Fixed h, Fixed v, uint32_t* top,
                                           uint32_t* bottom, int16_t* x_fraction, int16_t* y_fraction) {
        const PixelQuad quad = gather_quad_fixed(*source, plane, h, v);
        std::copy_n(quad.row0, 2, top);
        std::copy_n(quad.row1, 2, bottom);
        *x_fraction = quad.fx;
        *y_fraction = quad.fy;
    };
    functions.sample_pickup_color = [](PictureRecord* source, int plane, int16_t h, int16_t v, Fixed size) {
        return sample_paint_target_color(as_picture(source), plane, h, v, size);
    };
}

void add_document_sampling(DauberyGlobalFunctions& functions)
{
    functions.get_composited_pixel = [](PictureRecord* document, int16_t h, int16_t v) {
        return get_composited_pixel(as_document(document), h, v);
    };
    functions.get_composited_pixel_averaged = [](PictureRecord* document, int16_t h, int16_t v, Fixed size) {
        return average_composited_cross(as_document(document), h, v, size);
    };
    functions.get_composited_pixel_below = [](PictureRecord* document, PictureRecord* stop, int16_t h, int16_t v) {
        return get_composited_pixel_below(as_document(document), as_picture(stop), h, v);
    };
    functions.sample_composited_bilinear = [](PictureRecord* document, Fixed h, Fixed v) {
        return sample_composited_bilinear(as_document(document), h, v);
    };
    functions.sample_composited_below_bilinear = [](PictureRecord* document, PictureRecord* stop, Fixed h, Fixed v) {
        return sample_composited_bilinear_below(as_document(document), as_picture(stop), h, v);
    };
    functions.get_image_row_extended = [](PictureRecord* document, PictureRecord* stop, int16_t v, int16_t h,
                                          int16_t count, uint32_t* row) {
        composite_row_below(as_document(document), as_picture(stop), v, h, count, row);
    };
    functions.composite_row = [](PictureRecord* document, int16_t h, int16_t v, int16_t count, uint32_t* row) {
        composite_row(as_document(document), v, h, count, row);
        return true;
    };
    functions.reset_impasto_row_cache = reset_impasto_row_cache;
}

void add_display(DauberyGlobalFunctions& functions)
{
    functions.layer_origin_h = [](PictureRecord* layer) {
        return paint_target_origin_h(layer ? as_picture(layer) : stroke_state().paint_picture);
    };
    functions.layer_origin_v = [](PictureRecord* layer) {
        return paint_target_origin_v(layer ? as_picture(layer) : stroke_state().paint_picture);
    };
    functions.restore_cursor = [] { set_cursor(cursor_arrow); };
    functions.show_busy_cursor = [] { set_cursor(cursor_busy); };
    functions.update_brush_ghost = brush_ghost_call;
    functions.is_brush_line_mode = is_brush_line_mode;
    functions.invalidate_picture_rect = invalidate_picture_rect;
    functions.canvas_render_rect = [](PictureRecord* document, const Rect* rect) {
        return canvas_render_rect(as_document(document), rect);
    };
    functions.stroke_flush_display = stroke_flush_display;
    functions.stroke_dab_painted = stroke_dab_painted;
    functions.progress_begin = progress_begin;
    functions.progress_update = progress_update;
    functions.progress_end = progress_end;
    functions.show_alert_message = [](int16_t number) { show_alert_message(number); };
    functions.stop_alert_text = [](const char* text) { stop_alert_text(text); };
}

UndoTwins twins_of(const undo_stack_entry* step)
{
    return step && step->pixels ? step->pixels->Twins() : UndoTwins{};
}

void add_undo(DauberyGlobalFunctions& functions)
{
    functions.prepare_undo_rect = [](PictureRecord* document, const Rect* rect, int16_t name) {
        prepare_undo_rect(as_picture(document), *rect, name);
    };
    functions.prepare_undo_layer_rect = [](PictureRecord* document, const Rect* rect, int16_t name) {
        prepare_undo_layer_rect(as_document(document), rect, name);
    };
    functions.finish_undo_step = finish_undo_step;
    functions.prepare_stroke_undo = stroke_prepare_undo_callback;
    functions.touch_tile_for_undo = touch_tile_for_undo;
    functions.current_undo_entry = [](PictureRecord* document) {
        return twins_of(newest_undo_entry(as_document(document)));
    };
    functions.current_undo_entry_2 = [](PictureRecord* document) {
        return twins_of(newest_redo_entry(as_document(document)));
    };
    functions.record_dry_step = record_dry_command;
}

void add_brush_services(DauberyGlobalFunctions& functions)
{
    functions.prepare_paint_target = prepare_paint_target;
    functions.set_clone_point = set_next_clone_destination;
    functions.build_gradation_ramp = build_gradation_ramp;
    functions.current_method_category = current_method_category;
    functions.refresh_brush_controller = [] { refresh_dab_preview(false); };
    functions.load_captured_dab = load_current_dab_image;
    functions.get_grain_run = get_grain_run;
    functions.paper_grain_flag = paper_grain_flag;
    functions.cmyk_preview_color = cmyk_preview_color;
    functions.clear_mixer_pickup = mixer_colours_off;
    functions.get_mixer_pickup = mixer_colours_get;
    functions.set_mixer_pickup = mixer_colours_put;
    functions.set_mixer_grid = mixer_colours_grid;
    functions.mixer_grid_active = mixer_colours_active;
    functions.sample_mixer_grid = mixer_colour_at;
    functions.map_tilt = tilt_map;
    functions.max_brush_radius = [] {
        static float radius;
        radius = max_brush_radius();
        return &radius;
    };
    functions.tile_memory_prep = [](int64_t bytes) { return ITileManager::instance().memory_prep(uint64_t(bytes)); };
}

void add_liquid_ink(DauberyGlobalFunctions& functions)
{
    functions.liquid_ink_thread_floats = liquid_ink_thread_buffer_1;
    functions.liquid_ink_thread_buffer_a = liquid_ink_thread_buffer_2;
    functions.liquid_ink_thread_buffer_b = liquid_ink_thread_buffer_3;
    functions.liquid_ink_thread_buffer_c = liquid_ink_thread_buffer_4;
    functions.liquid_ink_buffer_width = liquid_ink_buffer_width;
    functions.liquid_ink_buffer_stride = liquid_ink_buffer_stride;
}

} // namespace

void init_brush_engine()
{
    DauberyGlobalContext context;
    add_colours(context);
    add_clone_points(context);
    add_paper(context);
    add_stroke(context);
    add_brush(context);

    DauberyGlobalFunctions functions = {};
    add_plugin_access(functions);
    add_combining(functions);
    add_sampling(functions);
    add_document_sampling(functions);
    add_display(functions);
    add_undo(functions);
    add_brush_services(functions);
    add_liquid_ink(functions);

    BEInit(context, functions);
}

bool brush_engine_start()
{
    return Bristlon_brush_init(RIP_instance());
}
