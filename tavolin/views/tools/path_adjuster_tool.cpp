#include "tavolin/views/tools/path_adjuster_tool.h"

#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>

namespace Tools
{

namespace
{

bool clicks_layer(const DocMouseEvent& event)
{
    const canvas& document = *event.picture;
    return event.PicksLayer() &&
           !hit_frisket_handle(document, document.WindowToPictureFixed(event.WindowPoint()), document.InverseZoom());
}

// A selection without paths gets some, and the tool something to hold.
void make_paths_of_selection()
{
    const DbryEditArea* const area = get_current_edit_area();
    if (!area)
        return;
    convert_selection_to_path(area->GetPicture());
    set_frisket_outline_shown(area->GetPicture()->view, true);
}

} // namespace

void CPathAdjusterTool::PrepareForUse()
{
    make_paths_of_selection();
}

void CPathAdjusterTool::DocumentSwitched()
{
    m_drag.Cancel(); // masks can be dragged as they are
}

void CPathAdjusterTool::Deactivate(ToolKind)
{
    m_drag.Cancel();
}

void CPathAdjusterTool::CancelStroke()
{
    m_drag.Cancel();
    CTool::CancelStroke();
}

bool CPathAdjusterTool::EscapeKey()
{
    const bool was_dragging = m_drag.IsActive();
    m_drag.Cancel();
    return was_dragging;
}

void CPathAdjusterTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (clicks_layer(event)) {
        layerClickPending = true;
        LayerClick(event);
        return;
    }
    painted = m_drag.Begin(event, true);
}

void CPathAdjusterTool::MouseMove(const DocMouseEvent& event)
{
    if (m_drag.IsActive())
        m_drag.Move(event);
}

void CPathAdjusterTool::MouseUp(const DocMouseEvent& event)
{
    m_drag.End(event);
    painted = false;
    CTool::MouseUp(event);
}

void CPathAdjusterTool::AdjustCursor(const DocMouseEvent& event)
{
    if (m_drag.IsActive())
        return;
    if (clicks_layer(event)) {
        layerClickPending = true;
        SetLayerCursor(event);
    } else {
        set_path_cursor(event, true);
    }
}

} // namespace Tools
