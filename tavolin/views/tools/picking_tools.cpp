#include "tavolin/views/tools/picking_tools.h"

#include "bristlon/store/well.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/rects.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/views/edit_area.h"

#include <cstdlib>

namespace Tools
{

namespace
{

enum PickingCursor : int16_t { kNoPaint = 160, kFill = 200, kPick = 204 };

} // namespace

void CDropperTool::MouseDown(const DocMouseEvent& event)
{
    if (event.PicksLayer()) {
        layerClickPending = true;
        LayerClick(event);
        return;
    }
    pick_color_at_click(event, use_multi_color_loading());
    painted = true;
    CTool::MouseDown(event);
}

void CDropperTool::AdjustCursor(const DocMouseEvent& event)
{
    if (!event.PicksLayer() || event.editArea->IsBrushCreatorPad()) {
        set_cursor(kPick, true);
        return;
    }
    layerClickPending = true;
    SetLayerCursor(event);
}

void CFloaterAdjusterTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    LayerClick(event);
}

void CFloaterAdjusterTool::AdjustCursor(const DocMouseEvent& event)
{
    SetLayerCursor(event);
}

void CFillTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    if (event.PicksLayer()) {
        layerClickPending = true;
        LayerClick(event);
    } else if (event.ToolModifiers() == optionKey) {
        pick_color_at_click(event, false);
        painted = true;
    } else if (paint_target_locked()) {
        show_alert_message(message_no_paint_target);
    } else {
        m_click = snapped_area_corner(*event.picture, event.WindowPoint()).place;
        m_limit.Begin(*event.editArea);
        painted = true;
    }
}

void CFillTool::MouseMove(const DocMouseEvent& event)
{
    if (!m_limit.Area() || event.editArea != m_limit.Area())
        return;
    const Point point = snapped_area_corner(*event.picture, event.WindowPoint()).place;
    const int half_width = std::abs(point.h - m_click.h), half_height = std::abs(point.v - m_click.v);
    m_limit.Move({to_short(m_click.v - half_height), to_short(m_click.h - half_width),
                  to_short(m_click.v + half_height), to_short(m_click.h + half_width)});
}

void CFillTool::MouseUp(const DocMouseEvent& event)
{
    painted = false;
    if (DbryEditArea* const area = m_limit.Area()) {
        const std::optional<Rect> limit = m_limit.End();
        fill_from_point(area->GetPicture(), m_click, limit);
    }
    CTool::MouseUp(event);
}

void CFillTool::CancelStroke()
{
    if (m_limit.Area())
        m_limit.End();
    painted = false;
}

void CFillTool::AdjustCursor(const DocMouseEvent& event)
{
    if (event.PicksLayer()) {
        layerClickPending = true;
        SetLayerCursor(event);
    } else if (event.ToolModifiers() == optionKey)
        set_cursor(kPick, true);
    else
        set_cursor(paint_target_locked() ? kNoPaint : kFill, true);
}

} // namespace Tools
