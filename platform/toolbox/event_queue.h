#pragma once

#include "platform/toolbox/events.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <deque>
#include <optional>

struct WindowRecord;

// What the native windows' messages have become and nobody has taken yet.
class ToolboxEventQueue
{
public:
    static ToolboxEventQueue& Instance();

    void Post(const EventRecord& event);
    void WakeUp() { m_wanted_at_once = true; } // the wait in progress ends, with a null event at the latest

    // The first event that the mask admits: posted and activate events, then mouse and keys as they happened, then
    // updates.
    std::optional<EventRecord> Next(uint16_t mask, bool remove);
    bool TakeWakeUp() { return std::exchange(m_wanted_at_once, false); }
    const EventRecord* WaitingMouseUp() const; // null: none
    void Flush(uint16_t mask, uint16_t stop_mask);
    void Forget(const WindowRecord* window);

private:
    std::deque<EventRecord> m_first; // posted and activate
    std::deque<EventRecord> m_input;
    bool m_wanted_at_once = false;
};

// An event of this moment.
EventRecord event_now(uint16_t what, uintptr_t message);

uint32_t tick_count_of_message(); // when the hand made the native message that was taken last: it may have waited

// Of that moment, and the place that the mouse had then.
EventRecord event_of_message(uint16_t what, uintptr_t message);

// Calls the handlers of a class and kind; kEventNotHandled when none took it.
Err tell_event_handlers(const ToolboxEvent& event);

struct ToolboxEvent {
    EventType type;
    Handle menu = nullptr;   // '----'
    uint32_t modifiers = 0;  // 'kmod'
    Point mouse{};           // 'mloc'
    int32_t wheel_delta = 0; // 'mwdl'
};

// Of a key as the native window hears it: the byte that it types, its code, and from bit 16 on the whole letter.
uint64_t key_message_of(int key, wchar_t typed);
