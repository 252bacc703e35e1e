#include "tavolin/base/dialogs/dialog_placing.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/windows/window.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/windows/monitor_manager.h"

#include <algorithm>

DialogPtr get_new_dialog_placed(int16_t id, WindowPtr behind, int16_t percent)
{
    const DialogPtr dialog = GetNewDialog(id, nullptr, behind);
    if (!dialog)
        return nullptr;
    const Rect monitor = MonitorManager::Instance().MainMonitorRect();
    const int free_width = (monitor.right - monitor.left) - (dialog->portRect.right - dialog->portRect.left);
    const int title = GetSystemMetrics(SM_CYCAPTION);
    const int free_height = (monitor.bottom - monitor.top) - title - (dialog->portRect.bottom - dialog->portRect.top);
    const int above = std::max(0, percent * free_height / 100);
    MacMoveWindow(dialog, int16_t(monitor.left + free_width / 2), int16_t(monitor.top + title + above), true);
    return dialog;
}

DialogPtr get_new_dialog_centered(int16_t id, WindowPtr behind)
{
    constexpr int16_t middle = 50;
    return get_new_dialog_placed(id, behind, middle);
}

DialogPtr get_new_dialog_shown(int16_t id, WindowPtr behind)
{
    const DialogPtr dialog = get_new_dialog_centered(id, behind);
    if (dialog) {
        set_cursor(cursor_arrow);
        MacShowWindow(dialog);
    }
    return dialog;
}

void move_window_on_screen(WindowPtr window, int h, int v)
{
    const int width = window->portRect.right - window->portRect.left;
    const int height = window->portRect.bottom - window->portRect.top;
    const int least_v = GetSystemMetrics(SM_CYMENU);
    h = std::max(std::min(h, GetSystemMetrics(SM_CXSCREEN) - width), 0);
    v = std::max(std::min(v, GetSystemMetrics(SM_CYSCREEN) - height), least_v);
    MacMoveWindow(window, int16_t(h), int16_t(v), true);
}

Point window_global_origin(WindowPtr window)
{
    const CurrentPort port(window);
    Point origin = {0, 0};
    LocalToGlobal(&origin);
    return origin;
}

void inval_window_rect(WindowPtr window, const Rect& rect)
{
    if (!window)
        return;
    const CurrentPort port(window);
    InvalRect(&rect);
}

void draw_group_box(DialogPtr dialog, const Rect& rect, int16_t title_item)
{
    uint8_t title[256] = {0};
    Handle text = nullptr;
    if (title_item)
        GetDialogItem(dialog, title_item, nullptr, &text, nullptr);
    if (text)
        GetDialogItemText(text, title);
    PortGraphics graphics(*dialog);
    const int half_title = theme::scaled(8); // it stands on the frame's upper edge
    draw_group_frame(graphics, {rect.left, rect.top - half_title, rect.right, rect.bottom}, pstring_to_wstring(title));
}
