#include "bristlon/engine/paper.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/well.h"
#include "riplib/rip.h"
#include "tests/bristlon/host_state.h"
#include "tests/bristlon/small_host.h"

#include <algorithm>

namespace small_host
{

HostState app;

PictureRecord* target()
{
    return app.has_layer ? &app.layer : &app.document;
}

picture_database& plane(PictureRecord* picture, int type)
{
    switch (type) {
    case kSecondDatabase:
        return picture->wet_plane;
    case kWetDatabase:
        return picture->digital_wet_plane;
    case kDepthDatabase:
        return picture->depth_plane;
    default:
        return picture->pixels;
    }
}

picture_database& painted_plane()
{
    return app.channel && app.channel->channel ? app.channel->channel->database : target()->pixels;
}

namespace
{

IPictureDatabase* twin_of(const picture_database& handle)
{
    return database_ref_is_valid(handle)
               ? RIP_instance().CreatePictureDatabase(target()->width, target()->height, *database_ref_get(handle))
               : nullptr;
}

uint32_t pixel_of(PictureRecord* picture, int type, int h, int v)
{
    const picture_database& handle = plane(picture, type);
    if (!database_ref_is_valid(handle))
        return 0;
    return handle->GetPixel(std::clamp<int>(v, 0, picture->height - 1), std::clamp<int>(h, 0, picture->width - 1));
}

int read_row(PictureRecord* picture, int type, int16_t h, int16_t v, int16_t count, uint32_t* row)
{
    if (type == kDocumentPixels) {
        h = int16_t(h + picture->origin_h);
        v = int16_t(v + picture->origin_v);
        for (int i = 0; i < count; ++i) {
            const bool inside = h + i >= 0 && h + i < app.document.width && v >= 0 && v < app.document.height;
            row[i] = inside ? app.document.pixels->GetPixel(v, h + i) : 0xFF000000;
        }
        return 0;
    }
    plane(picture, type)->pb_get_extended(v, h, count, row);
    return 0;
}

} // namespace

void end_undo()
{
    for (IPictureDatabase* twin : {app.twins.pixels, app.twins.second, app.twins.depth, app.twins.wet})
        if (twin)
            twin->dispose_database();
    app.twins = {};
}

void begin_undo()
{
    end_undo();
    app.twins = {twin_of(painted_plane()), twin_of(target()->wet_plane), twin_of(target()->depth_plane),
                 twin_of(target()->digital_wet_plane), nullptr};
}

DauberyGlobalContext make_context()
{
    int16_t* number = app.numbers;
    DauberyGlobalContext c;
    c.color_set = &app.color_set;
    c.color_set_count = number + kColorSetCount;
    c.clone_src_points = app.source_points;
    c.clone_dst_points = app.destination_points;
    c.clone_dst_points_pending = number + kDestinationPending;
    c.clone_offset_h = number + kOffsetH;
    c.clone_offset_v = number + kOffsetV;
    c.clone_src_h = app.source_h;
    c.clone_src_v = app.source_v;
    c.clone_dst_h = app.destination_h;
    c.clone_dst_v = app.destination_v;
    c.clone_base_offset_h = number + kBaseH;
    c.clone_base_offset_v = number + kBaseV;
    c.clone_src_points_placed = number + kPlaced;
    c.clone_points_needed = number + kNeeded;
    c.clone_offset_by_direction = &app.flags[0];
    c.paper_offset_h = number + kPaperOffsetH;
    c.paper_offset_v = number + kPaperOffsetV;
    c.paper_width = number + kPaperWidth;
    c.paper_height = number + kPaperHeight;
    c.paper_row_bytes = number + kPaperRowBytes;
    c.paper_position_v = number + kPaperPositionV;
    c.paper_position_h = number + kPaperPositionH;
    c.paper_grain_min = &app.grain_range[0];
    c.paper_grain_max = &app.grain_range[1];
    c.paper_grain_median = &app.grain_range[2];
    c.captured_dab_height = number + kCapturedHeight;
    c.captured_dab_width = number + kCapturedWidth;
    c.dab_size_steps = number + kSizes;
    c.dab_angle_steps = number + kAngles;
    c.dab_squeeze_steps = number + kSqueezes;
    c.dab_height = number + kDabHeight;
    c.dab_width = number + kDabWidth;
    c.well_buff_rect = &app.well_rect;
    c.main_color_hls = &app.main_hls;
    c.main_color = &app.main;
    c.secondary_color = &app.secondary;
    c.dab_table_count = number + kDabCount;
    c.last_flush_ticks = &app.last_flush;
    c.use_mmx = &app.flags[1];
    c.app_res_file = number + kAppFile;
    c.base_res_file = number + kBaseFile;
    c.preserve_transparency = &app.flags[2];
    c.pick_up_underlying_color = &app.flags[3];
    c.current_dab_size = &app.dab_size;
    c.carried_color = &app.carried;
    c.stroke_direction = &app.direction;
    c.gradation_ramp = &app.ramp;
    c.color_variability_proc_saved = &app.saved_variability;
    c.color_variability_proc = &app.variability;
    c.store_dab_proc = &app.store;
    c.dynamic_brush_slot = &app.shared;
    c.dab_table = &app.dabs;
    c.paper_grain = &app.grain_start;
    c.dynamic_brush_table = &app.table;
    c.clone_source = [] { return app.has_source ? &app.source : nullptr; };
    c.clone_look = c.clone_source;
    c.stroke_layer = target;
    c.stroke_document = [] { return &app.document; };
    c.current_document = [] { return &app.document; };
    c.selected_channel = [] { return app.channel; };
    c.view_rotation = [] { return Fixed(0); };
    c.paint_target_node = &app.channel;
    c.stroke_undo_on = &app.undo_on;
    c.brush_state = &app.brush;
    c.current_variant = &app.variant;
    c.applied_variant = &app.applied;
    c.batch_painting = &app.flags[4];
    c.brush_tracking_power = &app.tracking[0];
    c.brush_tracking_scale = &app.tracking[1];
    return c;
}

DauberyGlobalFunctions make_functions()
{
    DauberyGlobalFunctions f = {};
    f.mark_target_modified = [] { return 0; };
    f.prepare_rect_for_undo = [](const Rect* rect, PictureRecord* picture, int16_t type) {
        const bool depth = type == kDepthDatabase;
        IPictureDatabase* database = database_ref_get(plane(picture, type));
        for (int row = std::max(rect->top / 240, 0); row <= (rect->bottom - 1) / 240; ++row)
            for (int column = std::max(rect->left / 240, 0); column <= (rect->right - 1) / 240; ++column)
                if (app.undo_on)
                    database->TouchTile(depth ? app.twins.depth : app.twins.pixels, column, row);
        return 0;
    };
    f.get_picture_pixel_by_type = [](PictureRecord* picture, int type, uint32_t* pixel, int16_t h, int16_t v) {
        *pixel = pixel_of(picture, type, h, v);
        return 0;
    };
    f.get_picture_pixel_interpolated = [](PictureRecord* picture, int type, uint32_t* pixel, Fixed h, Fixed v) {
        *pixel = pixel_of(picture, type, h >> 16, v >> 16);
        return 0;
    };
    f.get_picture_row = read_row;
    f.put_picture_row = [](PictureRecord* picture, int type, int16_t h, int16_t v, int16_t count, const uint32_t* row) {
        plane(picture, type)->pb_put(v, h, count, row);
        return 0;
    };
    f.RIP_fc_max_mask_flat = RIP_fc_max_mask_flat;
    f.RIP_fc_max_mask_norm = RIP_fc_max_mask_norm;
    f.RIP_fc_max_mask_inv = RIP_fc_max_mask_inv;
    f.RIP_fc_opacity_mask_flat = RIP_fc_opacity_mask_flat;
    f.RIP_fc_opacity_mask_norm = RIP_fc_opacity_mask_norm;
    f.RIP_fc_opacity_mask_inv = RIP_fc_opacity_mask_inv;
    f.sample_picture_bicubic = [](PictureRecord* picture, Fixed h, Fixed v) {
        return pixel_of(picture, 0, h >> 16, v >> 16);
    };
    f.sample_picture_bicubic_clear = f.sample_image_bilinear = f.sample_image_pixel = f.sample_composited_bilinear =
        f.sample_picture_bicubic;
    f.sample_composited_below_bilinear = [](PictureRecord* document, PictureRecord*, Fixed h, Fixed v) {
        return pixel_of(document, 0, h >> 16, v >> 16);
    };
    f.sample_depth = [](PictureRecord* picture, Fixed h, Fixed v) {
        return pixel_of(picture, kDepthDatabase, h >> 16, v >> 16);
    };
    f.composite_layer_pixel = [](PictureRecord*, uint32_t* destination, const uint32_t* source) {
        RIP_fc_opacity_mask_flat(destination, source, 1);
    };
    f.layer_float_combine_setup = [](PictureRecord*, int) {};
    f.get_image_row_extended = [](PictureRecord* document, PictureRecord*, int16_t v, int16_t h, int16_t count,
                                  uint32_t* row) { document->pixels->pb_get_extended(v, h, count, row); };
    f.get_grain_run = [](int16_t v, int16_t h, int16_t count, uint8_t* grain) {
        for (int i = 0; i < count; ++i)
            grain[i] = bristlon::paper_grain_at(h + i, v);
    };
    f.track_clone_source = [](Point) { return 0; };
    f.get_database_pixel = [](PictureRecord* picture, int type, int16_t h, int16_t v) {
        return pixel_of(picture, type, h, v);
    };
    f.get_image_pixel = [](PictureRecord* picture, int16_t h, int16_t v) { return pixel_of(picture, 0, h, v); };
    f.get_image_pixel_averaged = [](PictureRecord* picture, int16_t h, int16_t v, Fixed) {
        return pixel_of(picture, 0, h, v);
    };
    f.get_depth_averaged = [](PictureRecord* picture, int16_t h, int16_t v, Fixed) {
        return uint16_t(pixel_of(picture, kDepthDatabase, h, v));
    };
    f.get_composited_pixel_averaged = f.get_image_pixel_averaged;
    f.get_composited_pixel = f.get_image_pixel;
    f.get_composited_pixel_below = [](PictureRecord* document, PictureRecord*, int16_t h, int16_t v) {
        return pixel_of(document, 0, h, v);
    };
    f.sample_pickup_color = [](PictureRecord* picture, int type, int16_t h, int16_t v, Fixed) {
        return pixel_of(picture, type, h, v) & (smears_layer() || meets_clear_pixels() ? 0xFFFFFFFF : 0xFFFFFF);
    };
    f.layer_origin_h = [](PictureRecord* layer) { return (layer ? layer : target())->origin_h; };
    f.layer_origin_v = [](PictureRecord* layer) { return (layer ? layer : target())->origin_v; };
    f.restore_cursor = f.show_busy_cursor = [] {};
    f.invalidate_picture_rect = [](PictureRecord*, const Rect*) {};
    f.prepare_undo_rect = f.prepare_undo_layer_rect = [](PictureRecord*, const Rect*, int16_t) { begin_undo(); };
    f.finish_undo_step = f.record_dry_step = f.reset_impasto_row_cache = f.build_gradation_ramp = [] {};
    f.set_clone_point = [](Point) {};
    f.current_method_category = []() -> int16_t {
        return app.variant.pen_type >= PaintMethod::CloneOpacity &&
                       app.variant.pen_type <= PaintMethod::GrainCloneBandpassOpacity
                   ? 5
                   : 0;
    };
    f.get_bilinear_neighbours = [](PictureRecord* picture, int type, Fixed h, Fixed v, uint32_t* top, uint32_t* bottom,
                                   int16_t* across, int16_t* down) {
        for (int i = 0; i < 2; ++i) {
            top[i] = pixel_of(picture, type, (h >> 16) + i, v >> 16);
            bottom[i] = pixel_of(picture, type, (h >> 16) + i, (v >> 16) + 1);
        }
        *across = int16_t((h & 0xFFFF) >> 1);
        *down = int16_t((v & 0xFFFF) >> 1);
    };
    f.blend_bilinear_pixels = [](const uint32_t* top, const uint32_t*, int16_t, int16_t) { return top[0]; };
    f.composite_row = [](PictureRecord* document, int16_t h, int16_t v, int16_t count, uint32_t* row) {
        document->pixels->pb_get_extended(v, h, count, row);
        return true;
    };
    f.progress_update = [](float, bool) { return false; };
    f.refresh_brush_controller = f.progress_end = f.load_captured_dab = f.prepare_stroke_undo = [] {};
    f.progress_begin = [](const char*) {};
    f.prepare_stroke_undo = begin_undo;
    f.show_alert_message = [](int16_t number) { app.host->alerts.push_back(number); };
    f.paper_grain_flag = [] { return false; };
    f.touch_tile_for_undo = [](IPictureDatabase* database, int16_t column, int16_t row, bool undo,
                               IPictureDatabase* twin) {
        if (undo)
            return !database->TouchTile(twin ? twin : app.twins.pixels, column, row);
        return database->load_tile(column, row, true) == nullptr;
    };
    f.cmyk_preview_color = [](uint32_t*) {};
    f.is_brush_line_mode = [] { return false; };
    f.clear_mixer_pickup = f.stroke_flush_display = [] {};
    f.get_mixer_pickup = [](void*, void*, uint8_t*) { return false; };
    f.set_mixer_pickup = [](const void*, uint8_t) {};
    f.set_mixer_grid = [](const uint32_t*) {};
    f.mixer_grid_active = [] { return false; };
    f.sample_mixer_grid = [](float, float) { return 0u; };
    f.max_brush_radius = [] {
        static float radius = 2500;
        return &radius;
    };
    f.update_brush_ghost = [](int, int, int, int, int, int) {};
    f.tile_memory_prep = [](int64_t) { return true; };
    f.stroke_dab_painted = [](const Rect* rect, bool, bool) { app.host->painted.push_back(*rect); };
    f.map_tilt = [](double tilt) { return tilt; };
    f.current_undo_entry = [](PictureRecord*) { return app.twins; };
    return f;
}

} // namespace small_host
