#include "tavolin/painting/path_strokes.h"

#include "bristlon/engine/pen_stroke.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_points.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/painting/stroke_places.h"
#include "tavolin/painting/stroke_script.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/undo/recorded_group.h"

#include <memory>

namespace
{

constexpr uint16_t stroke_selection_opcode = 151;
constexpr uint16_t damping_control = 104;

BrushSavePnt path_point(const TNxPoint& point)
{
    constexpr Fixed half = 0x8000;
    return {.x = point.x - half, .y = point.y - half, .pressure = 0x10000, .wheel = 0x10000};
}

bool paints_copies()
{
    return painted_stroke(current_variant()) == StrokeType::Multi;
}

BrushSavePnt recorded_start(const BrushSavePnt& path_start)
{
    const BrushSavePnt point = record_stroke_start(with_stroke_data(in_paint_target(path_start), true));
    dry_waiting_wash();
    return point;
}

BrushSavePnt recorded_point(const BrushSavePnt& path_point)
{
    return record_stroke_point(with_stroke_data(in_paint_target(path_point), false));
}

void paint_along(const std::vector<BrushSavePnt>& points)
{
    const BrushSavePnt first = recorded_start(points.front());
    stroke_state().flush_enabled = true;
    load_paint(first, current_colors().main.rgb, current_variant().clone_sample);
    engine_first_point(first);
    for (size_t i = 1; i < points.size() && !stroke_is_aborted(); ++i) {
        engine_next_point(recorded_point(points[i]), false);
        stroke_flow_between_points();
    }
    Bristlon_brush_draw_end();
    record_stroke_end();
    stroke_flush_display();
}

void paint_copies_along(const std::vector<BrushSavePnt>& points)
{
    StrokePointList list;
    list.Append(recorded_start(points.front()));
    for (size_t i = 1; i < points.size(); ++i)
        list.Append(recorded_point(points[i]));
    record_stroke_end();
    if (current_variant().clone_sample)
        sample_stroke_clone_color({int16_t(points.front().y >> 16), int16_t(points.front().x >> 16)});
    paint_multi_stroke(list, 0, 0, false);
}

// Scripts hear of it, or they would paint another stroke. What is painted next has the amount that they know.
void set_damping(float amount)
{
    const Fixed recorded = to_fixed(amount);
    if (std::exchange(current_variant().damping, float(recorded / 65536.0)) != amount)
        record_control_long(damping_control, recorded);
}

} // namespace

LedStrokes::LedStrokes(int16_t name_id)
    : m_change(*stroke_state().stroke_document), m_damping(current_variant().damping)
{
    prepare_stroke_undo(name_id);
    stroke_state().along_selection = true;
    set_damping(0);
}

LedStrokes::~LedStrokes()
{
    stroke_state().along_selection = false;
    set_damping(m_damping);
    m_change.IsDrawn();
    m_change.Finish();
}

void paint_led_stroke(const std::vector<BrushSavePnt>& points)
{
    if (points.empty())
        return;
    set_pen_type();
    if (!prepare_paint_target())
        return;
    if (wash_hides_path(points))
        dry_wash_for_stroke();
    paints_copies() ? paint_copies_along(points) : paint_along(points);
    stroke_state().flushed_rect = {};
}

void stroke_path(const frisket& path)
{
    std::vector<BrushSavePnt> points;
    for (const TNxPoint& corner : path.points) {
        const BrushSavePnt next = path_point(corner);
        if (points.empty() || paints_copies()) { // whose dabs find their places by themselves
            points.push_back(next);
            continue;
        }
        const std::vector<BrushSavePnt> way = points_of_straight_way(points.back(), next);
        points.insert(points.end(), way.begin(), way.end());
    }
    for (size_t i = 0; i < points.size(); ++i)
        points[i].time = int32_t(i);
    paint_led_stroke(points);
    for (const frisket& hole : list_members<frisket>(path.children)) {
        if (stroke_state().abort_requested)
            return;
        stroke_path(hole);
    }
}

void stroke_path_list(const ListLink& friskets)
{
    for (const frisket& path : list_members<frisket>(friskets)) {
        if (stroke_state().abort_requested)
            return;
        if (path.group)
            stroke_path_list(path.children);
        else if (path.flags & frisket_flag::active)
            stroke_path(path);
    }
}

namespace
{

// With the brush in hand, as scripts will.
void stroke_outline(canvas& document, const frisket& outline)
{
    const ToolVariantInUse in_use;
    if (!check_stroke_preconditions(StrokeCaller::AlongSelection))
        return;
    const RecordedUndoGroup one_step(document, stroke_selection_opcode);
    const LedStrokes strokes(stroke_selection_opcode);
    stroke_state().abort_requested = false; // by an earlier stroke
    stroke_path_list(outline.children);
}

} // namespace

void stroke_selection()
{
    canvas* const document = current_document();
    if (!document || !picture_has_selection(document))
        return;
    const std::unique_ptr<frisket, decltype(&frisket_dispose)> outline(
        trace_mask_to_friskets(*document, document->mask_bounds), frisket_dispose);
    if (!outline)
        return;
    begin_ink_eraser();
    stroke_outline(*document, *outline);
    end_ink_eraser();
}
