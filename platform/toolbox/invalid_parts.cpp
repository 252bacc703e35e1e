#include "platform/screen/region.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/window_face.h"
#include "platform/windows/window.h"

// What of a window waits to be drawn is the native window's to know: it becomes an update event in its turn.

namespace
{
template <class Change>
void for_window(const Rect& rect, Change change)
{
    GrafPort& port = current_port();
    if (!port.drawn) // only windows tell somebody that they were drawn
        return;
    const RECT place = moved(native_rect(rect), -port.portRect.left, -port.portRect.top);
    change(static_cast<WindowRecord&>(port).native, place);
}
} // namespace

void InvalRect(const Rect* rect)
{
    for_window(*rect, [](HWND window, const RECT& place) { InvalidateRect(window, &place, false); });
}

void InvalRgn(RgnHandle region)
{
    for (const RECT& rect : (*region)->pixels->Rects()) {
        const Rect part = toolbox_rect(rect);
        InvalRect(&part);
    }
}

void ValidRect(const Rect* rect)
{
    for_window(*rect, [](HWND window, const RECT& place) {
        ValidateRect(window, &place);
        forget_waiting_part(toolbox_window(window), place);
    });
}
