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
    for (;;) {
        const bool is_held = StillDown();
        GetMouse(&place); // of the release, too: it may have come while the last place was drawn
        if (place != before)
            return MouseWait::Moved;
        if (!is_held)
            return MouseWait::Released;
        if (TickCount() - start >= ticks)
            return MouseWait::Held;
        Delay(1, nullptr);
    }
}

InputWatch::InputWatch()
{
    GetMouse(&m_mouse);
}

bool InputWatch::HasMore() const
{
    EventRecord event;
    if (OSEventAvail(mDownMask | keyDownMask, &event))
        return true;
    Point mouse = m_mouse;
    GetMouse(&mouse);
    return Button() && mouse != m_mouse;
}
