#include "tavolin/views/brush_resize.h"

#include "platform/toolbox/windows.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>

void BrushResize::Begin(const DocMouseEvent& event)
{
    m_area = event.editArea;
    m_centre = event.WindowPoint();
    m_radius = 0;
}

void BrushResize::Move(const DocMouseEvent& event)
{
    InvertCircle();
    const Fixed zoom = m_area->GetPicture()->view_state.zoom;
    const double dragged = std::hypot(event.windowPoint.x - m_centre.h, event.windowPoint.y - m_centre.v);
    m_radius = dragged == 0 ? 0 : std::clamp(float(std::round(dragged) * 65536 / zoom), 1.0f, greatest_brush_radius());
    InvertCircle();
}

void BrushResize::End()
{
    InvertCircle();
    m_area = nullptr;
    if (m_radius == 0)
        return;
    set_brush_radius(m_radius);
    commit_brush_radius();
}

void BrushResize::Cancel()
{
    InvertCircle();
    m_area = nullptr;
}

void BrushResize::InvertCircle() const
{
    if (m_radius == 0)
        return;
    const int radius = int(std::lround(double(m_radius) * m_area->GetPicture()->view_state.zoom / 65536));
    const Rect circle = {to_short(m_centre.v - radius), to_short(m_centre.h - radius),
                         to_short(m_centre.v + radius + 1), to_short(m_centre.h + radius + 1)};
    InvertingPen(*m_area->GetPicture(), m_area->GetToolRect()).WindowOval(circle);
}
