#include "platform/toolbox/events.h"

#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/session.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr uint32_t kTicksPerSecond = 60;

uint32_t milliseconds(uint64_t ticks)
{
    return uint32_t(std::min<uint64_t>((ticks * 1000 + kTicksPerSecond - 1) / kTicksPerSecond, INT32_MAX));
}

bool mouse_inside(RgnHandle region)
{
    const POINT mouse = screen_pointer();
    return PtInRgn({int16_t(mouse.y), int16_t(mouse.x)}, region);
}

// Hands the native messages that are there to their windows until one of them has become an event.
std::optional<EventRecord> next_event(uint16_t mask, bool remove)
{
    ToolboxEventQueue& queue = ToolboxEventQueue::Instance();
    const uint16_t urgent = mask & ~updateMask; // updates come after all input
    MSG message;
    for (;;) {
        if (const std::optional<EventRecord> event = queue.Next(urgent, remove))
            return event;
        if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
            return queue.Next(mask, remove);
        if (message.message == WM_QUIT)
            queue.WakeUp();
        else
            dispatch_to_window(message);
    }
}

bool hand_out(std::optional<EventRecord> event, EventRecord* result)
{
    *result = event.value_or(event_now(nullEvent, 0));
    return event.has_value() && event->what != nullEvent;
}

// The main window may be closed only while the program waits for whatever comes.
class ClosingAccepted
{
public:
    ClosingAccepted() : m_before(accept_closing(true)) {}
    ~ClosingAccepted() { accept_closing(m_before); } // whoever waited outside goes on waiting
    ClosingAccepted(const ClosingAccepted&) = delete;

private:
    const bool m_before;
};

struct InstalledHandler {
    EventHandler handler;
    std::vector<EventType> types;
    void* data;
};

std::vector<InstalledHandler>& installed_handlers()
{
    static std::vector<InstalledHandler> s_handlers;
    return s_handlers;
}

// Where the button went up, until somebody takes that event: whoever follows a press sees it end there, however fast
// the mouse went on.
std::optional<Point> waiting_release()
{
    if (const EventRecord* const event = ToolboxEventQueue::Instance().WaitingMouseUp())
        return event->where;
    for (const ScreenInput& input : waiting_screen_input())
        if (input.kind == ScreenInput::Kind::ButtonUp)
            return Point{int16_t(input.place.y), int16_t(input.place.x)};
    return std::nullopt;
}

} // namespace

bool WaitNextEvent(uint16_t mask, EventRecord* event, uint32_t sleep, RgnHandle mouse_region)
{
    const ClosingAccepted accepted;
    const uint64_t end = clock_milliseconds() + milliseconds(sleep);
    const bool watches_mouse = mouse_region && mask & osMask && !EmptyRgn(mouse_region);
    const bool started_inside = watches_mouse && mouse_inside(mouse_region);
    for (;;) {
        if (const std::optional<EventRecord> next = next_event(mask, true))
            return hand_out(next, event);
        if (started_inside && !mouse_inside(mouse_region))
            return hand_out(event_now(osEvt, uintptr_t(0xFA) << 24), event);
        const uint64_t now = clock_milliseconds();
        if (ToolboxEventQueue::Instance().TakeWakeUp() || now >= end)
            return hand_out(std::nullopt, event);
        WaitMessageFor(uint32_t(end - now));
    }
}

bool GetNextEvent(uint16_t mask, EventRecord* event)
{
    return hand_out(next_event(mask, true), event);
}

bool OSEventAvail(uint16_t mask, EventRecord* event)
{
    return hand_out(next_event(mask & ~(updateMask | activMask), false), event);
}

Err PPostEvent(uint16_t what, uint32_t message, uint16_t modifiers)
{
    EventRecord event = event_now(what, message);
    event.modifiers = modifiers;
    ToolboxEventQueue::Instance().Post(event);
    return 0;
}

void FlushEvents(uint16_t mask, uint16_t stop_mask)
{
    ToolboxEventQueue::Instance().Flush(mask, stop_mask);
}

uint32_t TickCount()
{
    return uint32_t(clock_milliseconds() * kTicksPerSecond / 1000);
}

uint32_t GetDblTime()
{
    return GetDoubleClickTime() * kTicksPerSecond / 1000;
}

void Delay(uint32_t ticks, uint32_t* end_or_null)
{
    present_screen();
    screen_back_end().Pause(int(milliseconds(ticks)));
    if (end_or_null)
        *end_or_null = TickCount();
}

void SysBeep(int16_t)
{
    MessageBeep(0xFFFFFFFF);
}

void ExitToShell()
{
    std::exit(EXIT_FAILURE);
}

void GetMouse(Point* point)
{
    POINT mouse = {};
    GetCursorPos(&mouse);
    *point = waiting_release().value_or(Point{int16_t(mouse.y), int16_t(mouse.x)});
    GlobalToLocal(point);
}

bool Button()
{
    const int left = GetAsyncKeyState(VK_LBUTTON);
    return (left | (screen_keys()[VK_RBUTTON] & 0x80 ? 0x8000 : 0)) & 0x8000;
}

bool StillDown()
{
    return Button() && !waiting_release();
}

// Handlers

void* GetApplicationEventTarget()
{
    return &installed_handlers();
}

Err InstallEventHandler(void*, EventHandler handler, int type_count, const EventType* types, void* data)
{
    installed_handlers().push_back({handler, {types, types + type_count}, data});
    return 0;
}

Err tell_event_handlers(const ToolboxEvent& event)
{
    const std::vector<InstalledHandler> handlers = installed_handlers(); // one may install another
    for (const InstalledHandler& installed : handlers) {
        const bool wants = std::ranges::any_of(installed.types, [&event](const EventType& type) {
            return type.eventClass == event.type.eventClass && type.eventKind == event.type.eventKind;
        });
        if (!wants)
            continue;
        const Err answer = installed.handler(nullptr, &event, installed.data);
        if (answer != kEventNotHandled)
            return answer;
    }
    return kEventNotHandled;
}

EventType event_type(EventRef event)
{
    return event->type;
}

bool GetEventParameter(EventRef event, OSType name, void* value)
{
    switch (name) {
    case '----':
        *static_cast<Handle*>(value) = event->menu;
        return event->menu;
    case 'kmod':
        *static_cast<uint32_t*>(value) = event->modifiers;
        return true;
    case 'mloc':
        *static_cast<Point*>(value) = event->mouse;
        return true;
    case 'mwdl':
        *static_cast<int32_t*>(value) = event->wheel_delta;
        return true;
    default:
        return false;
    }
}

Err Gestalt(OSType, int32_t*)
{
    constexpr Err kUnknownSelector = -5551;
    return kUnknownSelector;
}
