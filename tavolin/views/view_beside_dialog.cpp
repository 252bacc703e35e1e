#include "tavolin/upcalls/view_beside_dialog.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/document_mouse_event.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/space_bar.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>

bool press_moves_view(const canvas& document, Point press, uint16_t modifiers)
{
    DbryEditArea* const area = find_edit_area_for_window(document.window);
    if (!space_bar_is_down() || !area)
        return false;
    if (modifiers & cmdKey) {
        const Fixed zoom = document.view_state.zoom;
        const int64_t wanted = modifiers & optionKey ? int64_t(zoom) * 9 / 10 : int64_t(zoom) * 10 / 9;
        zoom_view_about(*area, press, Fixed(std::clamp<int64_t>(wanted, smallest_zoom, largest_zoom)));
        return true;
    }
    const CurrentPort port(document.window); // the hand asks there for the pointer, which the dialog would tell wrongly
    DocMouseEvent event = DocMouseEvent::FromCursor();
    event.SetWindow(document.window);
    event.SetWindowPoint({press.h, press.v});
    Tools::ToolHolder& tools = Tools::ToolHolder::Instance();
    const bool is_temporary = tools.PushTemporaryTool(ToolKind::Hand);
    if (tools.Current().Kind() == ToolKind::Hand)
        tools.Current().TrackModal(event);
    if (is_temporary)
        tools.PopTemporaryTool();
    return true;
}

bool show_view_cursor(uint16_t modifiers)
{
    enum Cursor : int16_t { kHand = 205, kZoomIn = 208, kZoomOut = 209 };
    if (!space_bar_is_down())
        return false;
    set_cursor(!(modifiers & cmdKey) ? kHand : modifiers & optionKey ? kZoomOut : kZoomIn, true);
    return true;
}

void move_dialog_aside(DialogPtr dialog, const canvas& document)
{
    const int margin = theme::scaled(16), caption = theme::scaled(24);
    const Rect& content = document.view_state.content_rect;
    const Point corner = window_global_origin(document.window);
    move_window_on_screen(dialog, corner.h + content.right - rect_width(dialog->portRect) - margin,
                          corner.v + content.top + caption + margin);
}
