#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>

// What the elements of the interface send when they are clicked, and who answers. Responders are found by name.
namespace DataBinding
{

class EventResponder;

// Plain events carry whatever else an element has to tell: that it was changed, entered, pressed, closed.
enum class EventKind { Click, DoubleClick, ClickAndHold, Drag, RightClick, Plain };

// Elements send themselves with their events as a pointer to this.
class IEventSender
{
public:
    virtual ~IEventSender() = default;
};

// One event of an element, with the responders that it reaches. Both values are the element's own and may carry
// pointers.
class Event
{
public:
    explicit Event(EventKind kind = EventKind::Plain) : m_kind(kind) {}
    ~Event();
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    EventKind GetKind() const { return m_kind; }
    void Fire(intptr_t a, intptr_t b = 0); // in ascending order of their addresses
    void Fire(IEventSender* sender, intptr_t argument = 0) { Fire(reinterpret_cast<intptr_t>(sender), argument); }
    void AddResponder(EventResponder* responder);
    void RemoveResponder(EventResponder* responder);
    void RemoveAllResponders();
    bool HasResponders() const { return !m_responders.empty(); }

private:
    const EventKind m_kind;
    std::set<EventResponder*> m_responders;
};

template <EventKind kind>
class EventOfKind : public Event
{
public:
    EventOfKind() : Event(kind) {}
};
using EventClick = EventOfKind<EventKind::Click>;
using EventDoubleClick = EventOfKind<EventKind::DoubleClick>;
using EventClickAndHold = EventOfKind<EventKind::ClickAndHold>;
using EventDrag = EventOfKind<EventKind::Drag>;
using EventRightClick = EventOfKind<EventKind::RightClick>;

// Who sent an event, by what it is; null for others.
template <class T>
T* event_sender(intptr_t a)
{
    return dynamic_cast<T*>(reinterpret_cast<IEventSender*>(a));
}

// Registered by its constructor unless the name is empty. Subclasses override what they answer.
class EventResponder
{
public:
    explicit EventResponder(const std::string& name);
    virtual ~EventResponder();
    EventResponder(const EventResponder&) = delete;
    EventResponder& operator=(const EventResponder&) = delete;

    const std::string& GetName() const { return m_name; }
    void HandleEvent(const Event& event, intptr_t a, intptr_t b);

    virtual void OnClick(intptr_t /*a*/, intptr_t /*b*/) {}
    virtual void OnDoubleClick(intptr_t /*a*/, intptr_t /*b*/) {}
    virtual void OnClickAndHold(intptr_t /*a*/, intptr_t /*b*/) {}
    virtual void OnDrag(intptr_t /*a*/, intptr_t /*b*/) {}
    virtual void OnRightClick(intptr_t /*a*/, intptr_t /*b*/) {}
    virtual void OnPlainEvent(const Event& /*event*/, intptr_t /*a*/, intptr_t /*b*/) {}

private:
    friend class Event;

    const std::string m_name;
    std::set<Event*> m_events;
};

class EventResponderRegistry
{
public:
    static EventResponderRegistry& Instance();

    void Register(EventResponder* responder);
    void Unregister(EventResponder* responder);
    // Null when nobody has the name. A name may also declare its responder; see upcalls/interface_proxies.h.
    EventResponder* Find(const std::string& name) const;

private:
    std::map<std::string, EventResponder*> m_responders;
};

// Layouts may write "event-responder:" in front of the name.
std::string responder_name(const std::string& text);

// False when nobody has the name.
bool bind_event_to_responder(const std::string& name, Event& event);

} // namespace DataBinding
