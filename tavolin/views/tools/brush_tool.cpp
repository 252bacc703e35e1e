#include "tavolin/views/tools/brush_tool.h"

#include "bristlon/engine/engine.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/well.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "riplib/tile_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_points.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_display.h"
#include "tavolin/painting/wash_drying.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/pen_tracker.h"
#include "tavolin/views/brush_cursor.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/brush_lines.h"
#include "tavolin/views/tools/clone_point_marks.h"
#include "tavolin/views/tools/drag_trail.h"
#include "tavolin/views/tools/own_brush_tools.h"
#include "tavolin/views/tools/tool_holder.h"

#include <cmath>
#include <utility>
#include <vector>

namespace Tools
{

namespace
{

enum BrushCursor : int16_t {
    kCrossCursor = 2,
    kNoPaintCursor = 160,
    kPickCursor = 204,
};

bool clones(const BrushVariant& brush)
{
    return brush.clone_sample || is_cloning_method(brush);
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

// The marks of all points show at once.
void set_clone_point(const DocMouseEvent& event, void (*set)(const CloneClick&))
{
    set({event.picture, event.PicturePoint()});
    redraw_all_documents();
}

void show_pen_in_ghost(CBrushGhost& ghost, const BrushSavePnt& pen)
{
    const auto part = [](Fixed value) { return float(value) / 65536; };
    ghost.UpdatePenState({part(pen.tilt), part(pen.bearing), part(pen.rotation)});
}

} // namespace

bool copies_from_chosen_place()
{
    return current_tool().UsesBrush() && !feature_enabled("AutoPaintingPresets") &&
           (current_tool_kind() == ToolKind::RubberStamp || clones(get_variant_swap().ToolVariantOrCurrent()));
}

void copy_from_here(const DocMouseEvent& event)
{
    set_clone_point(event, set_clone_source_at_click);
}

CBrushTool::~CBrushTool()
{
    if (painted) // else it may be that of a tool that came with the other end of the pen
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
        if (!ClonePointMarks::Instance().BeginDrag(event, ClonePointMarks::Kind::Source))
            copy_from_here(event);
        break;
    case BrushClick::CloneDestination:
        if (!ClonePointMarks::Instance().BeginDrag(event, ClonePointMarks::Kind::Destination))
            set_clone_point(event, set_clone_destination_at_click);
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
    begin_stroke_of_finger(*event.picture, event.PicturePoint());
    begin_ink_eraser();
    get_variant_swap().SwapIn();
    struct GiveBack {
        CBrushTool* tool;
        ~GiveBack()
        {
            if (tool)
                tool->GiveBrushBack();
        }
    } give_back{this};
    if (!PrepareBrush(event) || (is_brush_line_mode() && !BeginLine(event)))
        return false;
    give_back.tool = nullptr; // but when the stroke ends
    if (!m_draws_line)
        StartTracking(event);
    return true;
}

void CBrushTool::GiveBrushBack()
{
    get_variant_swap().SwapOut();
    end_ink_eraser();
    if (canvas* const document = current_document())
        end_stroke_of_finger(*document);
}

// The first click only tells where.
bool CBrushTool::BeginLine(const DocMouseEvent& event)
{
    BrushLines& lines = BrushLines::Instance();
    m_draws_line = lines.IsPending(*event.picture);
    if (m_draws_line)
        lines.Press(event);
    else
        lines.SetAnchor(event);
    return m_draws_line;
}

void CBrushTool::EndLine(canvas& document)
{
    m_draws_line = false;
    if (const std::optional<BrushLines::Line> line = BrushLines::Instance().Release()) {
        const UndoMarker before = undo_marker(document);
        BrushSavePnt first;
        first.x = line->from.x;
        first.y = line->from.y;
        first.pressure = 0x10000;
        first.time = 1000;
        BrushSavePnt last = first;
        last.x = line->to.x;
        last.y = line->to.y;
        const double length = std::hypot(double(last.x) - first.x, double(last.y) - first.y);
        last.time += int32_t(length / 65536) + 1;
        m_points.Begin(first);
        for (const BrushSavePnt& point : points_of_straight_way(first, last))
            m_points.Next(point);
        m_points.Flush();
        stroke_finish();
        if (undo_marker(document) != before)
            BrushLines::Instance().GoesWithStep(*line);
    }
    GiveBrushBack();
}

bool CBrushTool::PrepareBrush(const DocMouseEvent& event)
{
    if (event.picture->clone_document_stale) // cloners are refused without a source
        event.picture->BuildCloneDocument();
    if (!check_stroke_preconditions(StrokeCaller::Pen))
        return false;
    if (!ITileManager::instance().HasRoomForChanges()) {
        show_alert_message(message_temporary_disk_full);
        return false;
    }
    set_pen_type();
    if (!test_brush_buffers_allocated()) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    if (!recorded_stroke().playback_mode || !recorded_stroke().IsReady())
        return true;

    BrushSavePnt point = sample_of_event(event);
    point.x = event.picturePoint.x * 65536;
    point.y = event.picturePoint.y * 65536;
    const bool centred = event.ToolModifiers() != (optionKey | shiftKey);
    std::vector<BrushSavePnt> path = recorded_stroke().list.Points();
    const BrushSavePnt middle = centred ? BrushSavePnt{} : path.front();
    for (BrushSavePnt& place : path) {
        place.x += point.x - middle.x;
        place.y += point.y - middle.y;
    }
    if (wash_hides_path(path))
        dry_wet_paint(*event.picture, *stroke_state().paint_picture);
    play_stroke_at_click(point, centred);
    return false;
}

void CBrushTool::StartTracking(const DocMouseEvent& event)
{
    PenTracker& pen = PenTracker::Instance();
    begin_trail(event);
    BrushSavePnt sample;
    sample = pen.NextSample(sample) ? in_window(event, sample) : sample_of_event(event);

    const bool constrain = (event.modifiers & (cmdKey | shiftKey | optionKey)) == shiftKey;
    const CBrushGhost* const ghost = event.editArea->GetBrushGhost();
    if (!ghost || !ghost->FollowsStroke())
        set_brush_cursor();
    m_tracking = m_between_outlines = true;
    m_outlines.Begin(*event.picture);
    Paint(event, m_path.Begin(*event.picture, sample, constrain));
    ReadPen(event);
}

bool CBrushTool::FollowsOutlines(const DocMouseEvent& event) const
{
    if (event.editArea->IsBrushCreatorPad())
        return false;
    return brushes_follow_outlines() ||
           (event.ToolModifiers() == (optionKey | shiftKey) && !clones(get_variant_swap().ToolVariantOrCurrent()));
}

// Along outlines, each piece that comes near to one is a stroke.
void CBrushTool::Paint(const DocMouseEvent& event, BrushSavePnt point)
{
    if (FollowsOutlines(event)) {
        TNxPoint place = {point.x, point.y};
        if (!m_outlines.Next(*event.picture, place)) {
            EndPiece();
            return;
        }
        point.x = place.x;
        point.y = place.y;
    } else
        m_outlines.Leave();
    if (std::exchange(m_between_outlines, false)) {
        m_points.Begin(point);
        m_touch.Begin(point);
    } else {
        m_points.Next(point);
        m_touch.Add(point);
    }
}

void CBrushTool::EndPiece()
{
    if (std::exchange(m_between_outlines, true))
        return;
    m_points.Flush();
    m_touch.Finish();
    stroke_finish();
}

void CBrushTool::ReadPen(const DocMouseEvent& event)
{
    m_last_event = event;
    PenTracker& pen = PenTracker::Instance();
    BrushSavePnt sample;
    bool moved = false;
    while (m_tracking && pen.NextSample(sample)) {
        m_path.Add(*event.picture, in_window(event, sample), [&](const BrushSavePnt& point) { Paint(event, point); });
        m_touch.Press(sample.pressure);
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
    const BrushSavePnt place = in_window(event, sample); // the event may be older
    ghost->Track({int16_t(place.y >> 16), int16_t(place.x >> 16)});
}

void CBrushTool::MouseMove(const DocMouseEvent& event)
{
    if (ClonePointMarks::Instance().IsDragged())
        ClonePointMarks::Instance().Drag(event);
    if (m_draws_line)
        BrushLines::Instance().Follow(event);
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
    if (ClonePointMarks::Instance().IsDragged())
        ClonePointMarks::Instance().EndDrag();
    if (m_draws_line)
        EndLine(*event.picture);
    if (m_tracking) {
        ReadPen(event); // up to the sample of the release
        EndStroke(event);
    }
    painted = false;
    CTool::MouseUp(event);
}

void CBrushTool::TrackModal(const DocMouseEvent& press)
{
    const CurrentPort port(press.window);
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
    m_path.CatchUp(*event.picture, [&](const BrushSavePnt& point) { Paint(event, point); });
    if (const auto last = m_path.Last(*event.picture))
        Paint(event, *last);
    EndPiece();
    PenTracker::Instance().End();
    GiveBrushBack();
}

void CBrushTool::CancelStroke()
{
    painted = false;
    if (m_resize.IsActive())
        m_resize.Cancel();
    ClonePointMarks::Instance().CancelDrag();
    if (std::exchange(m_draws_line, false)) {
        BrushLines::Instance().TakeBack();
        GiveBrushBack();
    }
    m_points.DropHeld();
    m_touch.Forget();
    if (!std::exchange(m_tracking, false))
        return;
    EndPiece();
    PenTracker::Instance().End();
    GiveBrushBack();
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
    const BrushClick meaning = ClickMeaning(event);
    const ClonePointMarks::Kind points = meaning == BrushClick::CloneSource        ? ClonePointMarks::Kind::Source
                                         : meaning == BrushClick::CloneDestination ? ClonePointMarks::Kind::Destination
                                                                                   : ClonePointMarks::Kind::None;
    ClonePointMarks::Instance().Show(points);
    switch (meaning) {
    case BrushClick::Layer:
        plain_cursor(cursor_arrow);
        layerClickPending = true;
        SetLayerCursor(event);
        return;
    case BrushClick::PickColour:
        plain_cursor(kPickCursor);
        return;
    case BrushClick::Resize:
        plain_cursor(kCrossCursor);
        return;
    case BrushClick::CloneSource:
    case BrushClick::CloneDestination:
        plain_cursor(ClonePointMarks::PointAt(event, points) < 0 ? int16_t(kCrossCursor) : cursor_arrow);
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

void CBrushTool::DocumentSwitched()
{
    BrushLines::Instance().Forget();
}

bool CBrushTool::EnterKey()
{
    const canvas* const document = current_document();
    if (!document || m_draws_line || !BrushLines::Instance().IsPending(*document))
        return false;
    BrushLines::Instance().Forget();
    return true;
}

void CBrushTool::DrawFeedback(DbryEditArea& area)
{
    BrushLines::Instance().Draw(area);
    ClonePointMarks::Instance().Draw(area);
}

void CBrushTool::Deactivate(ToolKind next)
{
    if (!changes_only_the_view(next))
        BrushLines::Instance().Forget();
    ClonePointMarks::Instance().Show(ClonePointMarks::Kind::None);
    if (DbryEditArea* const area = get_current_edit_area())
        HideFeedback(*area, true);
}

void CBrushTool::HideFeedback(DbryEditArea& area, bool leaving)
{
    if (&area != get_current_edit_area())
        return;
    CBrushGhost* const ghost = area.GetBrushGhost();
    if (ghost && (leaving || ghost->IsDrawnInWindow()))
        ghost->Hide();
}

} // namespace Tools
