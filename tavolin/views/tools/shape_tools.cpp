#include "tavolin/views/tools/shape_tools.h"

#include "platform/toolbox/windows.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/interface/objects.h"
#include "tavolin/selection/layer_changes.h"
#include "tavolin/selection/selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_outline.h"
#include "tavolin/shapes/shape_stroke.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/guide_snapping.h"
#include "tavolin/views/port_scope.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Tools
{

namespace
{

enum ShapeCursor : int16_t { kCross = 2, kPick = 204 };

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
    if (&area != m_area || m_line.size() < 2)
        return;
    const PortScope port(area.GetWindow());
    const ClipScope clip(area.GetToolRect());
    const canvas& document = *area.GetPicture();
    PenNormal();
    PenMode(patXor);
    const Point first = document.PictureFixedToWindowPoint(m_line.front());
    MoveTo(first.h, first.v);
    for (const TNxPoint place : m_line) {
        const Point to = document.PictureFixedToWindowPoint(place);
        MacLineTo(to.h, to.v);
    }
    PenNormal();
}

void CShapeTool::AdjustCursor(const DocMouseEvent& event)
{
    if (event.ToolModifiers() == optionKey)
        set_cursor(kPick, true);
    else
        adjust_shape_tool_cursor(event.ToEventRecord(false));
}

void CNewShapeTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (ShapeClick(event))
        return;
    set_cursor(kCross);
    m_outline.Begin(*event.editArea);
    m_pressed = event.WindowPoint();
    m_area = {};
    painted = true;
}

// At least a pixel of the window, whatever the zoom.
Rect CNewShapeTool::AreaTo(const DocMouseEvent& event) const
{
    canvas& document = *event.picture;
    const auto place_of = [&](Point in_window) {
        return document.WindowToPicturePoint(document.guides.shown ? snap_point_to_guides(&document, in_window)
                                                                   : in_window);
    };
    const Point from = place_of(m_pressed);
    Point to = place_of(event.WindowPoint());
    if (event.modifiers & shiftKey) {
        const int side = std::max(std::abs(to.h - from.h), std::abs(to.v - from.v));
        to = {to_short(from.v + (to.v < from.v ? -side : side)), to_short(from.h + (to.h < from.h ? -side : side))};
    }
    const int least = view_zoom_out_factor(event.editArea);
    return {std::min(from.v, to.v), std::min(from.h, to.h), to_short(std::max(from.v, to.v) + least),
            to_short(std::max(from.h, to.h) + least)};
}

void CNewShapeTool::MouseMove(const DocMouseEvent& event)
{
    if (!m_outline.Area() || event.editArea != m_outline.Area())
        return;
    const Rect area = AreaTo(event);
    if (area == m_area || event.WindowPoint() == m_pressed)
        return;
    m_area = area;
    m_outline.Move(outline_in(area, Kind() == ToolKind::ShapeOval ? ShapeKind::Oval : ShapeKind::Rectangle));
    UpdateInfoForMoveTools({area.top, area.left}, {area.bottom, area.right}, true);
}

void CNewShapeTool::MouseUp(const DocMouseEvent& event)
{
    constexpr int least_side = 2;
    painted = false;
    if (DbryEditArea* const area = m_outline.Area()) {
        MouseMove(event);
        m_outline.End();
        canvas& document = *area->GetPicture();
        const bool drawn = rect_width(m_area) >= least_side || rect_height(m_area) >= least_side;
        if (drawn)
            clear_selection(&document);
        clear_current_layer(&document, true);
        if (drawn)
            new_shape_from_rect(document, m_area,
                                Kind() == ToolKind::ShapeOval ? ShapeKind::Oval : ShapeKind::Rectangle);
        set_cursor(cursor_arrow);
    }
    CTool::MouseUp(event);
}

void CNewShapeTool::CancelStroke()
{
    painted = false;
    if (m_outline.Area())
        m_outline.End();
}

} // namespace Tools
