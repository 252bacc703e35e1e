#include "tavolin/views/tools/dragged_frame.h"

#include "platform/toolbox/windows.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/edit_area.h"

#include <utility>

namespace Tools
{

void DraggedFrame::Begin(DbryEditArea& area)
{
    m_area = &area;
    m_rect = {};
}

void DraggedFrame::Move(const Rect& rect)
{
    Draw(*m_area);
    m_rect = rect;
    Draw(*m_area);
}

std::optional<Rect> DraggedFrame::End()
{
    constexpr int least = 15; // pixels of the window
    Draw(*m_area);
    const Rect shown = std::exchange(m_area, nullptr)->GetPicture()->PictureToWindowRect(m_rect);
    if (rect_width(shown) <= least && rect_height(shown) <= least)
        return {};
    return m_rect;
}

void DraggedFrame::Draw(const DbryEditArea& area) const
{
    if (&area != m_area || is_empty_rect(m_rect))
        return;
    const canvas& document = *area.GetPicture();
    InvertingPen(document, area.GetToolRect()).Frame(m_rect);
}

} // namespace Tools
