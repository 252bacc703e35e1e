#include "tavolin/views/tools/brush_tool.h"

#include "bristlon/engine/engine.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/well.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/port_scope.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_state.h"
#include "tavolin/painting/variant_swap.h"
#include "tavolin/views/brush_cursor.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/pen_tracker.h"
#include "tavolin/views/tools/own_brush_tools.h"

namespace Tools
{

namespace
{

constexpr int16_t no_brush_buffers = 11; // message

enum BrushCursor : int16_t {
    kResizeCursor = 2,
    kNoPaintCursor = 160,
    kPickCursor = 204,
};

bool clones(const BrushVariant& brush)
{
    return brush.clone_sample || is_cloning_method(brush);
}

// A sample of the pen in the window's own coordinates.
BrushSavePnt in_window(const DocMouseEvent& event, BrushSavePnt sample)
{
    const PortScope port(event.window);
    Point origin = {0, 0};
    GlobalToLocal(&origin);
    sample.x += origin.h * 65536;
    sample.y += origin.v * 65536;
    return sample;
}

// For a press that the pen's samples know nothing of.
BrushSavePnt sample_of_event(const DocMouseEvent& event)
{
    BrushSavePnt sample;
    sample.x = event.windowPoint.x * 65536;
    sample.y = event.windowPoint.y * 65536;
    sample.time = -1;
    return sample;
}

void show_pen_in_ghost(CBrushGhost& ghost, const BrushSavePnt& pen)
{
    const auto part = [](Fixed value) { return float(value) / 65536; };
    ghost.UpdatePenState({part(pen.tilt), part(pen.bearing), part(pen.rotation)});
}

} // namespace

CBrushTool::~CBrushTool()
{
    end_ink_eraser();
}

BrushClick CBrushTool::ClickMeaning(const DocMouseEvent& event) const
{
    const uint32_t keys = event.ToolModifiers();
    const BrushVariant& brush = get_variant_swap().ToolVariantOrCurrent();
    BrushClick meaning = BrushClick::Paint;
    if (keys == (cmdKey | optionKey))
        return BrushClick::Resize;
    if (keys == cmdKey || keys == (cmdKey | shiftKey) || keys == (cmdKey | shiftKey | optionKey))
        return event.editArea->IsBrushCreatorPad() ? BrushClick::Paint : BrushClick::Layer;
    if (keys == optionKey)
        meaning = clones(brush) || Kind() == ToolKind::RubberStamp ? BrushClick::CloneSource : BrushClick::PickColour;
    else if (keys == (optionKey | shiftKey) && clones(brush))
        meaning = BrushClick::CloneDestination;
    const bool sets_clone_point = meaning == BrushClick::CloneSource || meaning == BrushClick::CloneDestination;
    return sets_clone_point && feature_enabled("AutoPaintingPresets") ? BrushClick::Paint : meaning;
}

void CBrushTool::MouseDown(const DocMouseEvent& event)
{
    switch (ClickMeaning(event)) {
    case BrushClick::Layer: {
        layerClickPending = true;
        DocMouseEvent click = event;
        if (event.ToolModifiers() == (cmdKey | shiftKey | optionKey))
            click.modifiers &= ~uint32_t(shiftKey);
        LayerClick(click);
        return;
    }
    case BrushClick::Resize:
        m_resize.Begin(event);
        break;
    case BrushClick::PickColour:
        pick_color_at_click(event, use_multi_color_loading());
        break;
    case BrushClick::CloneSource:
        set_clone_source_at_click({event.picture, event.PicturePoint()});
        break;
    case BrushClick::CloneDestination:
        set_clone_destination_at_click({event.picture, event.PicturePoint()});
        break;
    case BrushClick::Paint:
        if (!BeginStroke(event))
            return;
        break;
    }
    painted = true;
    CTool::MouseDown(event);
}

bool CBrushTool::BeginStroke(const DocMouseEvent& event)
{
    begin_ink_eraser();
    get_variant_swap().SwapIn();
    if (!PrepareBrush(event)) {
        get_variant_swap().SwapOut();
        end_ink_eraser();
        return false;
    }
    StartTracking(event);
    return true;
}

bool CBrushTool::PrepareBrush(const DocMouseEvent& event)
{
    if (event.picture->clone_document_stale) // cloners are refused without a source
        event.picture->BuildCloneDocument();
    if (!check_stroke_preconditions(StrokeCaller::Pen))
        return false;
    set_pen_type();
    if (!test_brush_buffers_allocated()) {
        show_alert_message(no_brush_buffers);
        return false;
    }
    if (!recorded_stroke().playback_mode || !recorded_stroke().IsReady())
        return true;

    BrushSavePnt point = sample_of_event(event);
    point.x = event.picturePoint.x * 65536;
    point.y = event.picturePoint.y * 65536;
    play_stroke_at_click(point, event.ToolModifiers() != (optionKey | shiftKey));
    return false;
}

void CBrushTool::StartTracking(const DocMouseEvent& event)
{
    PenTracker& pen = PenTracker::Instance();
    pen.Begin({int16_t(event.globalPoint.y), int16_t(event.globalPoint.x)}, GetMessageTime());
    BrushSavePnt sample;
    sample = pen.NextSample(sample) ? in_window(event, sample) : sample_of_event(event);

    const bool constrain = (event.modifiers & (cmdKey | shiftKey | optionKey)) == shiftKey;
    const CBrushGhost* const ghost = event.editArea->GetBrushGhost();
    if (!ghost || !ghost->FollowsStroke())
        set_brush_cursor();
    m_tracking = true;
    m_points.Begin(m_path.Begin(*event.picture, sample, constrain));
    ReadPen(event);
}

void CBrushTool::ReadPen(const DocMouseEvent& event)
{
    m_last_event = event;
    PenTracker& pen = PenTracker::Instance();
    BrushSavePnt sample;
    bool moved = false;
    while (m_tracking && pen.NextSample(sample)) {
        m_path.Add(*event.picture, in_window(event, sample),
                   [this](const BrushSavePnt& point) { m_points.Next(point); });
        moved = true;
    }
    if (!m_tracking)
        return;
    m_points.Flush();
    if (stroke_state().abort_requested) { // by the Escape key
        CancelStroke();
        return;
    }
    stroke_show_painted();
    CBrushGhost* const ghost = event.editArea->GetBrushGhost();
    if (!moved || !ghost || !ghost->FollowsStroke())
        return;
    show_pen_in_ghost(*ghost, sample);
    ghost->Track(event.WindowPoint());
}

void CBrushTool::MouseMove(const DocMouseEvent& event)
{
    if (m_resize.IsActive())
        m_resize.Move(event);
    if (m_tracking)
        ReadPen(event);
}

// Some brushes go on painting where the pen rests.
bool CBrushTool::FollowRest()
{
    if (!m_tracking || !current_variant().continuous_time_deposition)
        return false;
    ReadPen(DocMouseEvent(m_last_event));
    return true;
}

void CBrushTool::MouseUp(const DocMouseEvent& event)
{
    if (m_resize.IsActive())
        m_resize.End();
    if (m_tracking) {
        ReadPen(event); // up to the sample of the release
        EndStroke(event);
    }
    painted = false;
    CTool::MouseUp(event);
}

void CBrushTool::TrackModal(const DocMouseEvent& press)
{
    const PortScope port(press.window);
    DocMouseEvent event = press;
    Point place = event.WindowPoint();
    for (MouseDown(event); wait_click_or_drag(place) == MouseWait::Moved; MouseMove(event))
        event.SetWindowPoint({place.h, place.v});
    MouseUp(event);
}

void CBrushTool::EndStroke(const DocMouseEvent& event)
{
    if (!std::exchange(m_tracking, false))
        return;
    if (!m_path.IsConstrained())
        m_points.Next(m_path.Last(*event.picture));
    m_points.Flush();
    stroke_finish();
    PenTracker::Instance().End();
    end_ink_eraser();
}

void CBrushTool::CancelStroke()
{
    painted = false;
    if (m_resize.IsActive())
        m_resize.Cancel();
    m_points.DropHeld();
    if (!std::exchange(m_tracking, false))
        return;
    stroke_finish();
    PenTracker::Instance().End();
    end_ink_eraser();
}

bool CBrushTool::Commit()
{
    if (m_tracking)
        CancelStroke();
    return true;
}

void CBrushTool::AdjustCursor(const DocMouseEvent& event)
{
    CBrushGhost* const ghost = event.editArea->GetBrushGhost();
    const auto plain_cursor = [ghost](int16_t cursor) {
        if (ghost)
            ghost->Hide();
        set_cursor(cursor, true);
    };
    switch (ClickMeaning(event)) {
    case BrushClick::Layer:
        plain_cursor(cursor_arrow);
        layerClickPending = true;
        SetLayerCursor(event);
        return;
    case BrushClick::PickColour:
        plain_cursor(kPickCursor);
        return;
    case BrushClick::Resize:
    case BrushClick::CloneSource:
    case BrushClick::CloneDestination:
        plain_cursor(kResizeCursor);
        return;
    case BrushClick::Paint:
        break;
    }
    if (paint_target_locked()) {
        plain_cursor(kNoPaintCursor);
        return;
    }
    BrushSavePnt pen;
    if (ghost && ghost->FollowsStroke() && PenTracker::Instance().HoverSample(pen))
        show_pen_in_ghost(*ghost, pen);
    if (ghost && ghost->Track(event.WindowPoint()))
        set_cursor(cursor_under_ghost, true);
    else
        set_brush_cursor();
}

void CBrushTool::Activate(ToolKind)
{
    if (Kind() == ToolKind::Brush)
        give_back_brush_category();
    check_paint_target();
}

void CBrushTool::Deactivate(ToolKind)
{
    if (DbryEditArea* const area = get_current_edit_area())
        HideFeedback(*area, true);
}

void CBrushTool::HideFeedback(DbryEditArea& area, bool)
{
    if (&area == get_current_edit_area())
        if (CBrushGhost* const ghost = area.GetBrushGhost())
            ghost->Hide();
}

} // namespace Tools
