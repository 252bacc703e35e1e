#include "tavolin/views/tools/navigation_tools.h"

#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/space_bar.h"

#include <utility>

namespace Tools
{

namespace
{

enum ViewCursor : int16_t { kRotate = 140, kPan = 205, kZoomIn = 208, kZoomOut = 209 };

} // namespace

void CViewTool::MouseDown(const DocMouseEvent& event)
{
    CTool::MouseDown(event);
    m_drag = BeginDrag(event);
    painted = painted || m_drag;
}

void CViewTool::MouseMove(const DocMouseEvent& event)
{
    if (m_drag)
        m_drag->Move(event);
}

void CViewTool::MouseUp(const DocMouseEvent& event)
{
    if (const std::unique_ptr<ViewDrag> drag = std::exchange(m_drag, nullptr)) {
        drag->Move(event);
        drag->End(event);
    }
    painted = false;
    CTool::MouseUp(event);
}

void CViewTool::CancelStroke()
{
    if (const std::unique_ptr<ViewDrag> drag = std::exchange(m_drag, nullptr))
        drag->Cancel();
    CTool::CancelStroke();
}

void CViewTool::DrawFeedback(DbryEditArea& area)
{
    if (m_drag && m_drag->Area() == &area)
        m_drag->Draw();
}

std::unique_ptr<ViewDrag> CHandTool::BeginDrag(const DocMouseEvent& event)
{
    const uint32_t keys = event.ToolModifiers();
    if (keys == cmdKey || keys == (cmdKey | optionKey))
        return begin_magnify(event, keys == cmdKey);
    if (keys & optionKey && space_bar_is_down())
        return begin_rotate(event);
    if (keys == shiftKey && event.picture->wrap_on)
        return begin_pattern_shift(event);
    return begin_pan(event);
}

void CHandTool::AdjustCursor(const DocMouseEvent& event)
{
    const uint32_t keys = event.ToolModifiers();
    if (keys == cmdKey || keys == (cmdKey | optionKey))
        set_cursor(keys == cmdKey ? kZoomIn : kZoomOut, true);
    else
        set_cursor(keys & optionKey && space_bar_is_down() ? kRotate : kPan, true);
}

void CHandTool::TrackModal(const DocMouseEvent& event)
{
    const std::unique_ptr<ViewDrag> pan = begin_pan(event);
    DocMouseEvent now = event;
    const uint32_t begin = TickCount();
    while (Button()) {
        WaitMessageFor(10);
        Point place;
        GetMouse(&place);
        now.SetWindowPoint({place.h, place.v});
        pan->Move(now);
    }
    now.when = event.when + TickCount() - begin;
    pan->End(now);
    set_cursor(cursor_arrow);
    event.editArea->Invalidate();
}

std::unique_ptr<ViewDrag> CMagnifierTool::BeginDrag(const DocMouseEvent& event)
{
    if (!SelectsLayers(event))
        return begin_magnify(event, !(event.modifiers & optionKey));
    layerClickPending = true;
    LayerClick(event);
    return nullptr;
}

void CMagnifierTool::AdjustCursor(const DocMouseEvent& event)
{
    if (!SelectsLayers(event)) {
        set_cursor(event.modifiers & optionKey ? kZoomOut : kZoomIn, true);
        return;
    }
    layerClickPending = true;
    SetLayerCursor(event);
}

bool CMagnifierTool::SelectsLayers(const DocMouseEvent& event)
{
    return event.PicksLayer() && !event.editArea->IsBrushCreatorPad();
}

std::unique_ptr<ViewDrag> CRotateTool::BeginDrag(const DocMouseEvent& event)
{
    return begin_rotate(event);
}

void CRotateTool::AdjustCursor(const DocMouseEvent&)
{
    set_cursor(kRotate, true);
}

} // namespace Tools
