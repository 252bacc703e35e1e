#include "tavolin/upcalls/document_mouse_event.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/views/edit_area.h"

namespace
{

// The document window around a native one, or null.
WindowRecord* document_window_around(HWND native)
{
    for (HWND window = native; window; window = GetParent(window))
        if (WindowRecord* const found = Qmw_GetwPtr(window); found && find_edit_area_for_window(found))
            return found;
    return nullptr;
}

DocMouseEvent event_at(POINT screen_point, HWND native, uint32_t modifiers)
{
    DocMouseEvent event;
    event.globalPoint = {screen_point.x, screen_point.y};
    event.modifiers = modifiers;
    event.when = tick_count_of_message();
    if (WindowRecord* const window = document_window_around(native)) {
        event.SetWindow(window);
        event.SetGlobalPoint(event.globalPoint);
    }
    return event;
}

} // namespace

DocMouseEvent DocMouseEvent::FromCursor()
{
    const POINT point = message_point(LPARAM(GetMessagePos()));
    return event_at(point, WindowFromPoint(point), current_modifiers() & (cmdKey | shiftKey | optionKey));
}

uint32_t keys_of_mouse_message(WPARAM wparam)
{
    return (wparam & MK_CONTROL ? uint32_t(cmdKey) : 0) | (wparam & MK_SHIFT ? uint32_t(shiftKey) : 0) |
           (current_modifiers() & optionKey);
}

DocMouseEvent DocMouseEvent::FromWindowMessage(HWND window, WPARAM wparam, LPARAM lparam)
{
    POINT point = message_point(lparam);
    ClientToScreen(window, &point);
    return event_at(point, window, keys_of_mouse_message(wparam));
}

DocMouseEvent DocMouseEvent::FromEventRecord(const EventRecord& record)
{
    const POINT point = {record.where.h, record.where.v};
    DocMouseEvent event = event_at(point, WindowFromPoint(point), record.modifiers);
    event.when = record.when;
    return event;
}

void DocMouseEvent::SetWindow(WindowRecord* of_document)
{
    editArea = of_document ? find_edit_area_for_window(of_document) : get_current_edit_area();
    window = editArea ? editArea->GetWindow() : nullptr;
    picture = editArea ? editArea->GetPicture() : nullptr;
}

void DocMouseEvent::SetWindowPoint(TNxPoint point)
{
    if (!IsValid())
        return;
    POINT on_screen = {point.x, point.y};
    ClientToScreen(window->native, &on_screen);
    windowPoint = point;
    globalPoint = {on_screen.x, on_screen.y};
    const DocumentViewState& view = picture->view_state;
    if (view.rotation == 0) {
        const Point place = picture->WindowToPicturePoint(WindowPoint());
        picturePoint = {place.h, place.v};
        return;
    }
    // Corners lie on the border to other pixels than the one that is seen.
    const TNxPoint middle = {point.x * 65536 + 0x8000, point.y * 65536 + 0x8000};
    const TNxPoint place = view_window_fixed_to_picture_fixed(view.mapping, middle);
    picturePoint = {place.x >> 16, place.y >> 16};
}

void DocMouseEvent::SetGlobalPoint(TNxPoint point)
{
    if (!IsValid())
        return;
    POINT in_window = {point.x, point.y};
    ScreenToClient(window->native, &in_window);
    SetWindowPoint({in_window.x, in_window.y});
}

bool DocMouseEvent::PicksLayer() const
{
    const uint32_t keys = ToolModifiers();
    return keys == cmdKey || keys == (cmdKey | optionKey) || keys == (cmdKey | shiftKey);
}

EventRecord DocMouseEvent::ToEventRecord(bool use_window_point) const
{
    const TNxPoint& place = use_window_point ? windowPoint : globalPoint;
    EventRecord record = {};
    record.when = when;
    record.where = {int16_t(place.y), int16_t(place.x)};
    record.modifiers = uint16_t(modifiers);
    return record;
}
