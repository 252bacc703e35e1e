#include "tavolin/views/brush_resize.h"

#include "platform/toolbox/windows.h"
#include "tavolin/base/content/application_defaults.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/rects.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>

void BrushResize::Begin(const DocMouseEvent& event)
{
    m_area = event.editArea;
    m_centre = event.WindowPoint();
    m_radius = m_start_radius = brush_radius();
    InvertCircle();
}

void BrushResize::Move(const DocMouseEvent& event)
{
    InvertCircle();
    const Fixed zoom = m_area->GetPicture()->view_state.zoom;
    const float dragged = float(event.windowPoint.x - m_centre.h) * 65536 / float(zoom);
    m_radius = std::clamp(m_start_radius + dragged, 1.0f, std::max(max_brush_radius(), 1.0f));
    InvertCircle();
}

void BrushResize::End()
{
    InvertCircle();
    m_area = nullptr;
    if (m_radius == m_start_radius)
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
    const int radius = int(std::lround(double(m_radius) * m_area->GetPicture()->view_state.zoom / 65536));
    const Rect circle = {to_short(m_centre.v - radius), to_short(m_centre.h - radius),
                         to_short(m_centre.v + radius + 1), to_short(m_centre.h + radius + 1)};
    InvertingPen(*m_area->GetPicture(), m_area->GetToolRect()).WindowOval(circle);
}
