#include "tavolin/views/tools/composition_tools.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/guide_changes.h"

namespace Tools
{

void CGuideTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    m_last = event.picturePoint;
    m_press = {event.WindowPoint()};
    painted = IsShown(*event.picture);
}

void CGuideTool::MouseMove(const DocMouseEvent& event)
{
    const bool moves = m_press.Moves(event.WindowPoint());
    if (!painted || !moves || event.picturePoint == m_last)
        return;
    canvas& document = *event.picture;
    Move(document, double(event.picturePoint.x - m_last.x) / document.width,
         double(event.picturePoint.y - m_last.y) / document.height);
    m_last = event.picturePoint;
}

void CGuideTool::MouseUp(const DocMouseEvent& event)
{
    painted = false;
    CTool::MouseUp(event);
}

void CGuideTool::AdjustCursor(const DocMouseEvent& event)
{
    constexpr int16_t push = 205;
    set_cursor(IsShown(*event.picture) ? push : cursor_arrow, true);
}

void CGoldenTool::ResetTool()
{
    reset_divine_proportion();
}

bool CGoldenTool::IsShown(const canvas& document) const
{
    return document.divine_proportion.shown;
}

void CGoldenTool::Move(canvas& document, double across, double down) const
{
    move_divine_proportion(document, across, down);
}

void CProportionalGridTool::ResetTool()
{
    reset_layout_grid();
}

bool CProportionalGridTool::IsShown(const canvas& document) const
{
    return document.layout_grid.shown;
}

void CProportionalGridTool::Move(canvas& document, double across, double down) const
{
    move_layout_grid(document, across, down);
}

} // namespace Tools
