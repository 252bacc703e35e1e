#include "platform/toolbox/event_queue.h"

#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/toolbox/window_face.h"
#include "platform/windows/messages.h"

#include <algorithm>

namespace
{

bool admits(uint16_t mask, const EventRecord& event)
{
    return mask & (1u << event.what);
}

std::optional<EventRecord> take(std::deque<EventRecord>& events, uint16_t mask, bool remove)
{
    const auto found = std::ranges::find_if(events, [mask](const EventRecord& event) { return admits(mask, event); });
    if (found == events.end())
        return std::nullopt;
    const EventRecord event = *found;
    if (remove)
        events.erase(found);
    return event;
}

} // namespace

ToolboxEventQueue& ToolboxEventQueue::Instance()
{
    static ToolboxEventQueue s_queue;
    return s_queue;
}

void ToolboxEventQueue::Post(const EventRecord& event)
{
    (event.what == activateEvt ? m_first : m_input).push_back(event);
}

std::optional<EventRecord> ToolboxEventQueue::Next(uint16_t mask, bool remove)
{
    for (std::deque<EventRecord>* events : {&m_first, &m_input})
        if (const std::optional<EventRecord> event = take(*events, mask, remove))
            return event;
    const WindowPtr waiting = mask & updateMask ? window_to_update() : nullptr;
    return waiting ? std::optional(event_now(updateEvt, uintptr_t(waiting))) : std::nullopt;
}

const EventRecord* ToolboxEventQueue::WaitingMouseUp() const
{
    const auto found = std::ranges::find(m_input, uint16_t(mouseUp), &EventRecord::what);
    return found == m_input.end() ? nullptr : &*found;
}

void ToolboxEventQueue::Flush(uint16_t mask, uint16_t stop_mask)
{
    for (std::deque<EventRecord>* events : {&m_first, &m_input}) {
        const auto stop =
            std::ranges::find_if(*events, [stop_mask](const EventRecord& event) { return admits(stop_mask, event); });
        const auto kept =
            std::remove_if(events->begin(), stop, [mask](const EventRecord& event) { return admits(mask, event); });
        events->erase(kept, stop);
    }
}

void ToolboxEventQueue::Forget(const WindowRecord* window)
{
    std::erase_if(m_first, [window](const EventRecord& event) {
        return event.what == activateEvt && event.message == uintptr_t(window);
    });
}

EventRecord event_now(uint16_t what, uintptr_t message)
{
    const POINT mouse = screen_pointer();
    return {what, message, TickCount(), {int16_t(mouse.y), int16_t(mouse.x)}, current_modifiers()};
}

uint32_t tick_count_of_message()
{
    const auto waited = int32_t(GetTickCount() - GetMessageTime());
    return uint32_t((clock_milliseconds() - uint64_t(std::max(waited, 0))) * 60 / 1000);
}

EventRecord event_of_message(uint16_t what, uintptr_t message)
{
    const POINT place = message_point(LPARAM(GetMessagePos()));
    return {what, message, tick_count_of_message(), {int16_t(place.y), int16_t(place.x)}, current_modifiers()};
}
