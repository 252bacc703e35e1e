#include "tavolin/views/tools/perspective_grid_tool.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"

#include <cstdlib>
#include <utility>

namespace Tools
{

CPerspectiveGridTool::Part CPerspectiveGridTool::PartAt(const DocMouseEvent& event)
{
    constexpr int reach = 10; // pixels of the window
    const Point point = event.PicturePoint();
    const int64_t zoom = event.picture->view_state.zoom;
    const auto near = [zoom](int a, int b) { return std::abs(a - b) * zoom <= reach * 0x10000; };
    const PerspectiveGrid& grid = current_grid().perspective_grid;
    const bool at_corner_v = near(point.v, grid.corner_v);
    const bool at_corner_h = grid.vertical_plane && near(point.h, grid.corner_h); // where the wall stands
    if (!perspective_grid_is_shown())
        return Part::None;
    if (at_corner_v && at_corner_h)
        return Part::Corner;
    if (near(point.v, grid.vanishing_v) && near(point.h, grid.vanishing_h))
        return Part::VanishingPoint;
    return at_corner_v                       ? Part::BaseLine
           : at_corner_h                     ? Part::WallLine
           : near(point.v, grid.vanishing_v) ? Part::Horizon
                                             : Part::None;
}

void CPerspectiveGridTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    m_dragged = PartAt(event);
    m_pointer = event.WindowPoint();
    m_press = {m_pointer};
    painted = m_dragged != Part::None;
}

void CPerspectiveGridTool::MouseMove(const DocMouseEvent& event)
{
    const Point now = event.WindowPoint();
    const bool moves = m_press.Moves(now);
    if (m_dragged == Part::None || !moves || std::exchange(m_pointer, now) == now)
        return;
    const Point point = event.PicturePoint();
    PerspectiveGrid grid = current_grid().perspective_grid;
    if (m_dragged == Part::Corner || m_dragged == Part::BaseLine)
        grid.corner_v = point.v;
    if (m_dragged == Part::Corner || m_dragged == Part::WallLine)
        grid.corner_h = point.h;
    if (m_dragged == Part::VanishingPoint || m_dragged == Part::Horizon)
        grid.vanishing_v = point.v;
    if (m_dragged == Part::VanishingPoint)
        grid.vanishing_h = point.h;
    set_perspective_grid(grid);
}

void CPerspectiveGridTool::MouseUp(const DocMouseEvent& event)
{
    MouseMove(event);
    m_dragged = Part::None;
    painted = false;
    CTool::MouseUp(event);
}

void CPerspectiveGridTool::CancelStroke()
{
    m_dragged = Part::None;
    CTool::CancelStroke();
}

void CPerspectiveGridTool::PrepareForUse()
{
    if (!perspective_grid_is_shown())
        show_perspective_grid();
}

void CPerspectiveGridTool::AdjustCursor(const DocMouseEvent& event)
{
    constexpr int16_t any_way = 216, up_and_down = 119, sideways = 118, nothing_here = 160;
    switch (m_dragged != Part::None ? m_dragged : PartAt(event)) {
    case Part::Corner:
    case Part::VanishingPoint:
        set_cursor(any_way);
        break;
    case Part::BaseLine:
    case Part::Horizon:
        set_cursor(up_and_down);
        break;
    case Part::WallLine:
        set_cursor(sideways);
        break;
    case Part::None:
        set_cursor(nothing_here);
        break;
    }
}

} // namespace Tools
