#include "tavolin/views/tools/shape_tools.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/point_marquee.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/quick_curve.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_stroke.h"
#include "tavolin/text/text_drags.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/shape_tool_cursor.h"
#include "tavolin/views/tools/drag_trail.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Tools
{

namespace
{

enum ShapeCursor : int16_t { kCross = 2, kAddPoint = 161, kRemovePoint = 162, kPick = 204 };

// The upright rectangle of the document between two points of the window: in a turned view it stands aslant.
std::vector<TNxPoint> frame_between(const DbryEditArea& area, Point a, Point b)
{
    const canvas& document = *area.GetPicture();
    const TNxPoint from = document.WindowToPictureFixed(a), to = document.WindowToPictureFixed(b);
    return {from, {to.x, from.y}, to, {from.x, to.y}, from};
}

bool holds_shapes(canvas& document)
{
    bool found = false;
    for_each_layer_in(document, [&found](const cruiser& item) { found = found || item.type == CruiserType::Shape; });
    return found;
}

std::vector<TNxPoint> outline_in(const Rect& area, ShapeKind kind)
{
    shape* const drawn = new shape;
    if (kind == ShapeKind::Oval)
        make_oval_outline(*drawn, area);
    else
        make_rectangle_outline(*drawn, area);
    std::vector<TNxPoint> line = outline_polyline(*drawn, 0x4000);
    drawn->Release();
    return line;
}

} // namespace

void DraggedLine::Move(std::vector<TNxPoint> line)
{
    Draw(*m_area);
    m_line = std::move(line);
    Draw(*m_area);
}

void DraggedLine::End()
{
    Move({});
    m_area = nullptr;
}

void DraggedLine::Draw(const DbryEditArea& area) const
{
    if (&area == m_area)
        InvertingPen(*area.GetPicture(), area.GetToolRect()).Lines(m_line);
}

void CShapeTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (ShapeClick(event) || text_curve_click(*event.picture, Kind(), event.ToEventRecord(false)))
        return;
    m_press = event;
    m_held.reset();
    m_drag = event.modifiers & cmdKey ? SelectAt(event, TakesWholeShapes(event)) : BeginDrag(event);
    painted = painted || m_drag || m_line.Area();
}

void CShapeTool::MouseMove(const DocMouseEvent& event)
{
    if (event.editArea != m_press.editArea || IsStillClick(event))
        return;
    m_press.when = 0;
    if (m_drag)
        m_drag->Move(m_held ? moved_point(m_held->PlaceAt(event.WindowPoint()), m_beside) : PlaceOf(event));
    else if (m_line.Area())
        m_line.Move(frame_between(*event.editArea, m_press.WindowPoint(), event.WindowPoint()));
}

void CShapeTool::MouseUp(const DocMouseEvent& event)
{
    painted = false;
    if (const std::unique_ptr<OutlineDrag> drag = std::exchange(m_drag, nullptr))
        drag->End();
    else if (m_line.Area())
        EndMarquee(event);
    if (m_press.editArea) // a dialog over the picture leaves its release to the tool
        show_selected_points(*event.picture);
    m_press = {};
    CTool::MouseUp(event);
}

void CShapeTool::CancelStroke()
{
    painted = false;
    if (const std::unique_ptr<OutlineDrag> drag = std::exchange(m_drag, nullptr)) {
        drag->Cancel();
        show_selected_points(*m_press.picture);
    }
    if (m_line.Area())
        m_line.End();
    m_press = {};
}

void CShapeTool::Activate(ToolKind)
{
    refresh_shape_attribute_controls();
}

void CShapeTool::ResetTool()
{
    if (tool_changes_default_look())
        reset_default_look();
}

void CShapeTool::AdjustCursor(const DocMouseEvent& event)
{
    if (event.ToolModifiers() == optionKey)
        set_cursor(kPick, true);
    else
        adjust_shape_tool_cursor(event.ToEventRecord(false));
}

TNxPoint CShapeTool::PlaceOf(const DocMouseEvent& event)
{
    return snap_point_to_guides(event.picture, event.WindowPoint());
}

bool CShapeTool::IsStillClick(const DocMouseEvent& event) const
{
    constexpr uint32_t short_time = 30; // ticks
    const int near = theme::scaled(7);
    const Point from = m_press.WindowPoint(), to = event.WindowPoint();
    return event.when - m_press.when < short_time && std::abs(to.h - from.h) < near && std::abs(to.v - from.v) < near;
}

// The tool that selects points by itself takes whole shapes with Command; the others then select points.
bool CShapeTool::TakesWholeShapes(const DocMouseEvent& event) const
{
    return (Kind() == ToolKind::ShapeSelection || Kind() == ToolKind::ShapePicking) && event.ToolModifiers() == cmdKey;
}

void CShapeTool::Hold(TNxPoint place)
{
    m_held.emplace(*m_press.picture, place, m_press.WindowPoint());
    m_beside = delta_between(place, m_press.picture->WindowToPictureFixed(m_press.WindowPoint()));
}

std::unique_ptr<OutlineDrag> CShapeTool::SelectAt(const DocMouseEvent& event, bool whole_shapes)
{
    canvas& document = *event.picture;
    if (current_text_is_empty(document))
        clear_current_layer(&document, true);
    const TNxPoint place = document.WindowToPictureFixed(event.WindowPoint());
    const bool toggle = event.modifiers & shiftKey;
    if (!whole_shapes) {
        if (std::unique_ptr<OutlineDrag> drag = SelectPointAt(document, place, event.modifiers)) {
            select_layers_by_points(document);
            record_point_selection(document);
            show_selected_points(document);
            return drag;
        }
    }
    shape* target = nullptr;
    const std::optional<PointHit> anchor = picture_find_anchor_at(document, place);
    if (anchor && whole_shapes)
        target = anchor->layer;
    else if (const std::optional<SegmentHit> segment = find_segment_hit(document, place)) {
        target = whole_shapes ? segment->layer : segment->outline;
        Hold(segment->place);
    } else if (!anchor)
        target = find_filled_shape_at(document, place);

    bool drags = false;
    if (anchor && !whole_shapes) {
        ShapePoint& point = anchor->outline->points[size_t(anchor->index)];
        if (!toggle && !(point.flags & point_flag::selected))
            deselect_all_points(document);
        pick_point(*anchor->outline, anchor->index, toggle);
        note_layer_changed(&document, anchor->layer);
        drags = point.flags & point_flag::selected;
    } else {
        if (!toggle && !(target && shape_all_points_selected(*target)))
            deselect_all_points(document);
        if (target) {
            shape_toggle_all_points(*target, toggle);
            note_layer_changed(&document, target);
            drags = shape_all_points_selected(*target);
        }
    }
    follow_picked_points(document);
    show_selected_points(document);
    if (!target && !anchor) {
        m_line.Begin(*event.editArea);
        m_marquee_takes_shapes = whole_shapes;
    }
    if (anchor)
        Hold(anchor->outline->points[size_t(anchor->index)].anchor);
    return drags ? begin_selection_drag(document, place) : nullptr;
}

std::unique_ptr<OutlineDrag> CShapeTool::SelectPointAt(canvas& document, TNxPoint place, uint32_t modifiers)
{
    if (std::unique_ptr<OutlineDrag> drag = begin_point_drag(document, place, modifiers))
        return drag;
    const std::optional<SegmentHit> side = find_segment_hit(document, place);
    if (!side || picture_find_anchor_at(document, place))
        return nullptr;
    Hold(side->place);
    return begin_segment_drag(document, place);
}

void CShapeTool::EndMarquee(const DocMouseEvent& event)
{
    canvas& document = *m_line.Area()->GetPicture();
    m_line.End();
    const Point from = m_press.WindowPoint(), to = event.WindowPoint();
    if (still_clicks(to.h - from.h, to.v - from.v))
        return;
    TNxRect area;
    area.PtToRect(document.WindowToPictureFixed(from), document.WindowToPictureFixed(to));
    (m_marquee_takes_shapes ? marquee_select_shapes : marquee_select_points)(document, area,
                                                                             event.modifiers & shiftKey);
    follow_picked_points(document);
}

std::unique_ptr<OutlineDrag> CShapePenTool::BeginDrag(const DocMouseEvent& event)
{
    return begin_pen_drag(*event.picture, PlaceOf(event));
}

std::unique_ptr<OutlineDrag> CQuickCurveTool::BeginDrag(const DocMouseEvent& event)
{
    m_line.Begin(*event.editArea);
    m_last = event.WindowPoint();
    m_last_time = event.when;
    m_samples = {event.picture->WindowToPictureFixed(m_last)};
    begin_trail(event);
    return nullptr;
}

// Close to the last one, a place counts only after a while.
void CQuickCurveTool::MouseMove(const DocMouseEvent& event)
{
    constexpr int least = 2, at_once = 10; // squares of distances
    constexpr uint32_t while_near = 3;
    constexpr size_t most_samples = 5000;
    if (m_samples.empty()) {
        CShapeTool::MouseMove(event);
        return;
    }
    if (event.editArea != m_line.Area())
        return;
    for (const TNxPoint fixed : trail_until(event)) {
        const Point place = {int16_t(fixed.y >> 16), int16_t(fixed.x >> 16)};
        const int h = place.h - m_last.h, v = place.v - m_last.v, distance = h * h + v * v;
        if (m_samples.size() >= most_samples || distance < least ||
            (distance < at_once && event.when - m_last_time < while_near))
            continue;
        m_last = place;
        m_last_time = event.when;
        m_samples.push_back(event.picture->WindowToPictureFixed(place));
    }
    m_line.Move(m_samples);
}

void CQuickCurveTool::MouseUp(const DocMouseEvent& event)
{
    if (m_samples.empty()) {
        CShapeTool::MouseUp(event);
        return;
    }
    painted = false;
    canvas& document = *m_line.Area()->GetPicture();
    m_line.End();
    if (IsStillClick(event) && StaysAtPress(document))
        m_samples.resize(1);
    add_quick_curve(document, std::exchange(m_samples, {}));
    CTool::MouseUp(event);
}

// Small curves end where they began, too, but have been farther away.
bool CQuickCurveTool::StaysAtPress(const canvas& document) const
{
    const int64_t reach = int64_t(GetSystemMetrics(SM_CXDRAG)) * document.InverseZoom();
    const TNxPoint first = m_samples.front();
    return std::ranges::all_of(m_samples, [=](TNxPoint place) {
        return std::abs(int64_t(place.x) - first.x) <= reach && std::abs(int64_t(place.y) - first.y) <= reach;
    });
}

void CQuickCurveTool::CancelStroke()
{
    m_samples.clear();
    CShapeTool::CancelStroke();
}

std::unique_ptr<OutlineDrag> CDirectSelectionTool::BeginDrag(const DocMouseEvent& event)
{
    return SelectAt(event, false);
}

std::unique_ptr<OutlineDrag> CPointTool::BeginDrag(const DocMouseEvent& event)
{
    canvas& document = *event.picture;
    if (!holds_shapes(document)) {
        message_box_by_key("No Shape Here");
        return nullptr;
    }
    const TNxPoint place = document.WindowToPictureFixed(event.WindowPoint());
    switch (Kind()) {
    case ToolKind::Scissors:
        scissors_click(document, place);
        break;
    case ToolKind::AddPoint:
        add_point_click(document, place);
        break;
    case ToolKind::RemovePoint:
        remove_point_click(document, place);
        break;
    default:
        return begin_corner_drag(document, place);
    }
    return nullptr;
}

void CPointTool::AdjustCursor(const DocMouseEvent& event)
{
    const bool adds = Kind() == ToolKind::AddPoint;
    if ((adds || Kind() == ToolKind::RemovePoint) && !(event.modifiers & cmdKey) && event.ToolModifiers() != optionKey)
        set_cursor(adds ? kAddPoint : kRemovePoint, true);
    else
        CShapeTool::AdjustCursor(event);
}

std::unique_ptr<OutlineDrag> CNewShapeTool::BeginDrag(const DocMouseEvent& event)
{
    set_cursor(kCross);
    m_line.Begin(*event.editArea);
    m_pressed = event.WindowPoint();
    m_area = {};
    m_is_drawing = true;
    return nullptr;
}

// At least a pixel of the window, whatever the zoom.
Rect CNewShapeTool::AreaTo(const DocMouseEvent& event) const
{
    const int least = view_zoom_out_factor(event.editArea);
    AreaCorner first = snapped_area_corner(*event.picture, m_pressed);
    AreaCorner last = snapped_area_corner(*event.picture, event.WindowPoint());
    end_area_at_lines(first, last, least);
    const Point from = first.place;
    Point to = last.place;
    if (event.modifiers & shiftKey) {
        const int side = std::max(std::abs(to.h - from.h), std::abs(to.v - from.v));
        to = {to_short(from.v + (to.v < from.v ? -side : side)), to_short(from.h + (to.h < from.h ? -side : side))};
    }
    return {std::min(from.v, to.v), std::min(from.h, to.h), to_short(std::max(from.v, to.v) + least),
            to_short(std::max(from.h, to.h) + least)};
}

void CNewShapeTool::MouseMove(const DocMouseEvent& event)
{
    if (!m_is_drawing) {
        CShapeTool::MouseMove(event);
        return;
    }
    if (event.editArea != m_line.Area())
        return;
    const Point now = event.WindowPoint();
    if (still_clicks(now.h - m_pressed.h, now.v - m_pressed.v)) { // or back there: then nothing is drawn
        m_area = {};
        m_line.Move({});
        return;
    }
    const Rect area = AreaTo(event);
    if (area == m_area)
        return;
    m_area = area;
    m_line.Move(outline_in(area, Kind() == ToolKind::ShapeOval ? ShapeKind::Oval : ShapeKind::Rectangle));
    UpdateInfoForMoveTools({area.top, area.left}, {area.bottom, area.right}, true);
}

void CNewShapeTool::MouseUp(const DocMouseEvent& event)
{
    constexpr int least_side = 2;
    if (!std::exchange(m_is_drawing, false)) {
        CShapeTool::MouseUp(event);
        return;
    }
    painted = false;
    canvas& document = *m_line.Area()->GetPicture();
    m_line.End();
    const bool drawn = rect_width(m_area) >= least_side || rect_height(m_area) >= least_side;
    if (drawn)
        new_shape_from_rect(document, m_area, Kind() == ToolKind::ShapeOval ? ShapeKind::Oval : ShapeKind::Rectangle);
    else
        leave_chosen_shapes(document);
    set_cursor(cursor_arrow);
    CTool::MouseUp(event);
}

void CNewShapeTool::CancelStroke()
{
    m_is_drawing = false;
    CShapeTool::CancelStroke();
}

} // namespace Tools
