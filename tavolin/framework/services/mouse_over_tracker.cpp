#include "tavolin/framework/services/mouse_over_tracker.h"

#include "platform/windows/input.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace Framework
{

namespace
{

constexpr uint32_t period = 100; // milliseconds

bool covers(const Utility::Bounds& place, POINT point)
{
    return point.x >= place.x && point.x <= place.x + place.width && point.y >= place.y &&
           point.y <= place.y + place.height;
}

} // namespace

MouseOverTracker::MouseOverTracker() : m_timer(*this, period) {}

MouseOverTracker& get_mouse_over_tracker()
{
    static auto* const tracker = new MouseOverTracker; // windows that end at exit still take leave of it
    return *tracker;
}

MouseOverTracker::Entry* MouseOverTracker::Find(const IMouseTrackedObject* object)
{
    const auto entry = std::ranges::find(m_entries, object, &Entry::object);
    return entry == m_entries.end() ? nullptr : &*entry;
}

void MouseOverTracker::Register(IMouseTrackedObject* object)
{
    if (!Find(object)) // windows finish loading once more for each layout inside
        m_entries.push_back({object, {}});
}

void MouseOverTracker::Unregister(IMouseTrackedObject* object)
{
    if (const auto entry = std::ranges::find(m_entries, object, &Entry::object); entry != m_entries.end())
        m_entries.erase(entry);
}

void MouseOverTracker::SetRect(IMouseTrackedObject* object, const Utility::Bounds& on_screen)
{
    if (Entry* const entry = Find(object))
        entry->place = on_screen;
}

// What is told may end windows, so each one is looked up again.
void MouseOverTracker::OnTimer()
{
    const POINT point = GetCursorPosition();
    bool entered = false;
    for (const auto& [object, place, pressed] : std::vector(m_entries)) {
        Entry* const entry = Find(object);
        if (!entry || !object->IsTrackingEnabled())
            continue;
        const bool inside = covers(place, point);
        if (m_mode == Mode::Pressed) {
            if (inside) {
                entry->pressed = true;
                object->OnPressedOver();
            }
        } else if (!inside && object->IsMouseOver()) {
            object->OnPointerLeave();
        } else if (inside && !entered && !object->IsMouseOver()) {
            entered = true;
            object->OnPointerEnter();
        }
    }
}

void MouseOverTracker::Reset()
{
    suspend_timer_threads();
    for (const auto& [object, place, pressed] : std::vector(m_entries))
        if (Entry* const entry = Find(object); entry && entry->pressed) {
            entry->pressed = false;
            object->OnPressReleased();
        }
    resume_timer_threads();
}

bool MouseOverTracker::IsPressedOverAny()
{
    const POINT point = GetCursorPosition();
    return IsPrimaryButtonDown() &&
           std::ranges::any_of(m_entries, [=](const Entry& entry) { return covers(entry.place, point); });
}

POINT MouseOverTracker::GetCursorPosition()
{
    POINT point = {};
    GetCursorPos(&point);
    return point;
}

bool MouseOverTracker::IsPrimaryButtonDown()
{
    return GetAsyncKeyState(GetSystemMetrics(SM_SWAPBUTTON) ? VK_RBUTTON : VK_LBUTTON) & 0x8000;
}

} // namespace Framework
