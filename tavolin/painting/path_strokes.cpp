#include "tavolin/painting/path_strokes.h"

#include "bristlon/engine/pen_stroke.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/well.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_script.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/layer_mask.h"
#include "tavolin/selection/selection.h"
#include "tavolin/shapes/frisket.h"

namespace
{

constexpr uint16_t stroke_selection_opcode = 151;

BrushSavePnt path_point(const TNxPoint& point, int32_t index)
{
    constexpr Fixed half = 0x8000;
    const picture* const target = stroke_state().paint_picture;
    return {.x = point.x - paint_target_origin_h(target) * 65536 - half,
            .y = point.y - paint_target_origin_v(target) * 65536 - half,
            .time = index,
            .pressure = 0x10000,
            .wheel = 0x10000};
}

void begin_path_stroke(const BrushSavePnt& point)
{
    StrokeState& stroke = stroke_state();
    record_stroke_start(point);
    stroke.flush_enabled = true;
    stroke.well_colour = well_init(&point, current_colors().main.rgb, current_variant().clone_sample, false);
    const Point pixel = {int16_t((point.y + 0x8000) >> 16), int16_t((point.x + 0x8000) >> 16)};
    if (use_pixel_well())
        pixel_well_init(pixel);
    if (use_pixel_well_depth())
        pixel_well_depth_init(pixel);
    engine_first_point(point);
}

// A stroke keeps exactly to its path.
class WithoutDamping
{
public:
    WithoutDamping() : damping(std::exchange(current_variant().damping, 0.0f))
    {
        stroke_state().along_selection = true;
    }
    ~WithoutDamping()
    {
        stroke_state().along_selection = false;
        current_variant().damping = damping;
    }
    WithoutDamping(const WithoutDamping&) = delete;

private:
    const float damping;
};

} // namespace

void stroke_path(const frisket& path)
{
    if (!path.points.empty()) {
        set_pen_type();
        if (!prepare_paint_target())
            return;
        begin_path_stroke(path_point(path.points.front(), 0));
        for (size_t i = 1; i < path.points.size(); ++i) {
            const BrushSavePnt point = path_point(path.points[i], int32_t(i));
            record_stroke_point(point);
            engine_next_point(point, true);
        }
        Bristlon_brush_draw_end();
        record_stroke_end();
        stroke_flush_display();
        stroke_state().flushed_rect = {};
    }
    for (const frisket& hole : list_members<frisket>(path.children))
        stroke_path(hole);
}

void stroke_path_list(const ListLink& friskets)
{
    for (const frisket& path : list_members<frisket>(friskets)) {
        if (path.group)
            stroke_path_list(path.children);
        else if (path.flags & frisket_flag::active)
            stroke_path(path);
    }
}

void stroke_selection()
{
    canvas* const document = current_document();
    if (!document || !picture_has_selection(document) || !check_stroke_preconditions(StrokeCaller::AlongSelection))
        return;
    ListHead outline;
    trace_selection_outline(document, outline);
    if (!list_is_empty(&outline)) {
        prepare_stroke_undo(stroke_selection_opcode);
        const WithoutDamping exactly;
        stroke_path_list(outline);
        finish_undo_step();
    }
    frisket_list_dispose(outline);
}
