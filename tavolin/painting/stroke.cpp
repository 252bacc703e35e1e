#include "tavolin/painting/stroke.h"

#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/painting/clone_selection.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/painting/stroke_feedback.h"
#include "tavolin/painting/stroke_places.h"
#include "tavolin/painting/stroke_script.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

// The rubber stamp paints with the picture that it stands on.
class StrokeCloneSource
{
public:
    StrokeCloneSource() : m_before(clone_points().clone_source)
    {
        if (current_tool_kind() == ToolKind::RubberStamp)
            clone_points().clone_source = stroke_state().stroke_document;
    }
    ~StrokeCloneSource() { clone_points().clone_source = m_before; }
    StrokeCloneSource(const StrokeCloneSource&) = delete;

private:
    picture* const m_before;
};

StrokeParams stroke_params()
{
    StrokeState& stroke = stroke_state();
    return {stroke.offset_x,
            stroke.offset_y,
            stroke.displace_x,
            stroke.displace_y,
            stroke.stroke_colour,
            &stroke.direction,
            recorded_stroke().playback_mode && stroke.replaying_list, // else the offset is that of the last click
            stroke.replaying_list,
            stroke.along_selection};
}

bool needs_clone_source()
{
    return current_variant().clone_sample && !clone_points().clone_source;
}

// The trace of a stroke that is painted only when the pen lifts.
void show_collected_point(const BrushSavePnt& document_point, bool first)
{
    StrokeState& stroke = stroke_state();
    canvas* const document = stroke.stroke_document;
    const Point pixel = document->PictureFixedToWindowPoint({document_point.x, document_point.y});
    const Rect area = {pixel.v, pixel.h, int16_t(pixel.v + 1), int16_t(pixel.h + 1)};
    if (first)
        stroke.preview_line_rect = area;
    else
        MacUnionRect(&stroke.preview_line_rect, &area, &stroke.preview_line_rect);
    draw_stroke_trace(document, pixel);
    if (current_variant().clone_sample && clone_points().clone_source) {
        const Point point = nearest_pixel(document_point);
        Point place;
        map_clone_point(&point, &place);
        show_clone_source_marker(place.h, place.v);
    }
}

void start_multi_stroke(const BrushSavePnt& point, const BrushSavePnt& document_point)
{
    StrokeState& stroke = stroke_state();
    if (current_variant().clone_sample)
        sample_stroke_clone_color({int16_t(document_point.y >> 16), int16_t(document_point.x >> 16)});
    show_collected_point(document_point, true);
    stroke.capture_points = true;
    stroke.multi_collect = true;
    stroke.collected.Clear();
    stroke.collected.Append(point);
}

void start_live_stroke(const BrushSavePnt& point)
{
    StrokeState& stroke = stroke_state();
    stroke.flush_enabled = true;
    stroke.multi_collect = false;
    stroke.capture_points = recorded_stroke().record_next_stroke;
    load_paint(point, current_colors().main.rgb, current_variant().clone_sample);
    clear_clone_marker_flag();
    if (stroke.capture_points) {
        recorded_stroke().list.Clear();
        recorded_stroke().list.Append(point);
    }
    stroke.replaying_list = false;
    engine_first_point(point);
}

void finish_multi_stroke()
{
    StrokeState& stroke = stroke_state();
    paint_multi_stroke(stroke.collected, 0, 0, true);
    stroke.collected.Clear();
    erase_stroke_trace(stroke.stroke_document, stroke.preview_line_rect);
}

void keep_captured_stroke()
{
    recorded_stroke().list.Center();
    recorded_stroke().record_next_stroke = false;
}

} // namespace

void sample_stroke_clone_color(Point document_point)
{
    StrokeState& stroke = stroke_state();
    picture* const source = clone_points().clone_source;
    const Point in_target = {int16_t(document_point.v - paint_target_origin_v(stroke.paint_picture)),
                             int16_t(document_point.h - paint_target_origin_h(stroke.paint_picture))};
    bristlon::update_clone_offsets(in_target, false); // a clone point may wait for its place
    Point place;
    map_clone_point(&document_point, &place);
    const Fixed size = to_fixed(current_variant().radius); // whatever was painted before
    stroke.clone_colour = source->is_canvas
                              ? average_composited_cross(static_cast<canvas*>(source), place.h, place.v, size)
                              : average_pixel_cross(source, place.h, place.v, size);
    stroke.clone_colour_hls = rgb_to_hls(stroke.clone_colour);
}

bool stroke_is_aborted()
{
    bool& aborted = stroke_state().abort_requested;
    aborted = aborted || stroke_abort_pressed();
    return aborted;
}

void engine_first_point(const BrushSavePnt& point)
{
    if (stroke_state().flush_enabled) // else it is shown together with others
        begin_stroke_display();
    Bristlon_brush_first_point(&point, stroke_params(), current_nozzle(), option_key_is_down());
}

void engine_next_point(const BrushSavePnt& point, bool check_abort)
{
    if (stroke_state().abort_requested || (check_abort && stroke_is_aborted()))
        return;
    Bristlon_brush_next_point(&point, stroke_params(), current_nozzle(), option_key_is_down());
}

void stroke_begin_at(BrushSavePnt document_point)
{
    StrokeState& stroke = stroke_state();
    stroke.active = false;
    stroke.abort_requested = false;
    if (!prepare_paint_target())
        return;
    const StrokeCloneSource clone_source;
    if (needs_clone_source())
        return;
    if (!is_script_playing() && wash_hides_stroke(document_point, document_point))
        dry_wash_for_stroke();
    stroke.last_point = document_point;
    stroke.misses_layer = is_beyond_layer(document_point);
    stroke.active = true;
    const BrushSavePnt point = record_stroke_start(with_stroke_data(in_paint_target(document_point), true));
    if (painted_stroke(current_variant()) == StrokeType::Multi)
        start_multi_stroke(point, document_point);
    else
        start_live_stroke(point);
}

void stroke_continue_to(BrushSavePnt document_point)
{
    StrokeState& stroke = stroke_state();
    if (!stroke.active)
        return;
    const StrokeCloneSource clone_source;
    if (!stroke.multi_collect && stroke_is_aborted())
        return;
    if (!is_script_playing() && !stroke.wash_dries && wash_hides_stroke(stroke.last_point, document_point))
        dry_wash_for_stroke();
    stroke.last_point = document_point;
    stroke.misses_layer = stroke.misses_layer || is_beyond_layer(document_point);
    const BrushSavePnt point = record_stroke_point(with_stroke_data(in_paint_target(document_point), false));
    if (stroke.multi_collect) {
        stroke.collected.Append(point);
        show_collected_point(document_point, false);
        return;
    }
    if (stroke.capture_points)
        recorded_stroke().list.Append(point);
    engine_next_point(point, false);
    stroke_flow_between_points();
}

void stroke_finish()
{
    StrokeState& stroke = stroke_state();
    if (!stroke.active)
        return;
    const StrokeCloneSource clone_source;
    record_stroke_end();
    const bool captured = std::exchange(stroke.capture_points, false);
    const bool multi = std::exchange(stroke.multi_collect, false);
    hide_clone_source_marker();
    if (multi) {
        finish_multi_stroke();
    } else {
        Bristlon_brush_draw_end();
        stroke_flush_display();
        warn_of_stroke_outside_selection();
        warn_of_stroke_beyond_layer();
        warn_of_stroke_on_hidden_layer();
        warn_of_stroke_on_empty_layer();
    }
    end_copied_selection();
    stroke.flushed_rect = {};
    if (captured && !multi)
        keep_captured_stroke();
    if (tiles_without_undo_copy() > 0)
        message_box_by_key("Stroke Kept In Part");
    canvas* const document = stroke.stroke_document;
    if (document && !stroke.shared_undo_name && !is_script_playing()) {
        const UndoQueue& steps = document->history.undo;
        const size_t count = steps.size();
        drop_step_without_change();
        if (steps.size() < count)
            record_stroke_without_change();
    }
    if (document)
        finish_painting(*document);
    forget_thumbnails(stroke.paint_picture); // lists may have drawn it before its last dabs, or its ink, had pixels
    pending_refresh_flag() = true;
    stroke.active = false;
}
