#include "tavolin/base/binding/events.h"

#include "tavolin/upcalls/interface_proxies.h"

#include <vector>

namespace DataBinding
{

Event::~Event()
{
    for (EventResponder* responder : m_responders)
        responder->m_events.erase(this);
}

void Event::Fire(intptr_t a, intptr_t b)
{
    const std::vector<EventResponder*> responders(m_responders.begin(), m_responders.end());
    for (EventResponder* responder : responders)
        if (m_responders.contains(responder))
            responder->HandleEvent(*this, a, b);
}

void Event::AddResponder(EventResponder* responder)
{
    m_responders.insert(responder);
    responder->m_events.insert(this);
}

void Event::RemoveResponder(EventResponder* responder)
{
    m_responders.erase(responder);
    responder->m_events.erase(this);
}

void Event::RemoveAllResponders()
{
    while (!m_responders.empty())
        RemoveResponder(*m_responders.begin());
}

EventResponder::EventResponder(const std::string& name) : m_name(name)
{
    if (!m_name.empty())
        EventResponderRegistry::Instance().Register(this);
}

EventResponder::~EventResponder()
{
    EventResponderRegistry::Instance().Unregister(this);
    while (!m_events.empty())
        (*m_events.begin())->RemoveResponder(this);
}

void EventResponder::HandleEvent(const Event& event, intptr_t a, intptr_t b)
{
    switch (event.GetKind()) {
    case EventKind::Click:
        return OnClick(a, b);
    case EventKind::DoubleClick:
        return OnDoubleClick(a, b);
    case EventKind::ClickAndHold:
        return OnClickAndHold(a, b);
    case EventKind::Drag:
        return OnDrag(a, b);
    case EventKind::RightClick:
        return OnRightClick(a, b);
    case EventKind::Plain:
        return OnPlainEvent(event, a, b);
    }
}

// Never destroyed: responders that end at exit still take leave of it.
EventResponderRegistry& EventResponderRegistry::Instance()
{
    static EventResponderRegistry* const registry = new EventResponderRegistry;
    return *registry;
}

void EventResponderRegistry::Register(EventResponder* responder)
{
    m_responders[responder->GetName()] = responder;
}

void EventResponderRegistry::Unregister(EventResponder* responder)
{
    const auto entry = m_responders.find(responder->GetName());
    if (entry != m_responders.end() && entry->second == responder)
        m_responders.erase(entry);
}

EventResponder* EventResponderRegistry::Find(const std::string& name) const
{
    const auto entry = m_responders.find(name);
    return entry != m_responders.end() ? entry->second : find_event_proxy(name);
}

std::string responder_name(const std::string& text)
{
    constexpr std::string_view prefix = "event-responder:";
    const size_t prefixed = text.find(prefix);
    const size_t first = text.find_first_not_of(' ', prefixed == text.npos ? 0 : prefixed + prefix.size());
    return first == text.npos ? std::string() : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

bool bind_event_to_responder(const std::string& name, Event& event)
{
    EventResponder* responder = EventResponderRegistry::Instance().Find(responder_name(name));
    if (responder)
        event.AddResponder(responder);
    return responder != nullptr;
}

} // namespace DataBinding
