#include "tavolin/base/dialogs/mouse_waits.h"

#include "platform/toolbox/events.h"

namespace
{

constexpr uint32_t forever = UINT32_MAX;

} // namespace

MouseWait wait_click_or_drag(Point& place)
{
    return wait_click_drag_or_hold(place, forever);
}

MouseWait wait_click_drag_or_hold(Point& place, uint32_t ticks)
{
    const Point before = place;
    const uint32_t start = TickCount();
    while (StillDown()) {
        GetMouse(&place);
        if (place != before)
            return MouseWait::Moved;
        if (TickCount() - start >= ticks)
            return MouseWait::Held;
        Delay(1, nullptr);
    }
    return MouseWait::Released;
}
