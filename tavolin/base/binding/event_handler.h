#pragma once

#include "tavolin/base/binding/events.h"

namespace DataBinding
{

// Answers events of any kind by a member function of its owner, which gets the sender.
template <class Owner>
class EventHandler : public EventResponder
{
public:
    using Handler = void (Owner::*)(intptr_t sender);

    EventHandler(const std::string& name, Owner& owner, Handler handler)
        : EventResponder(name), m_owner(owner), m_handler(handler)
    {
    }
    void OnClick(intptr_t sender, intptr_t) override { (m_owner.*m_handler)(sender); }
    void OnDoubleClick(intptr_t sender, intptr_t) override { (m_owner.*m_handler)(sender); }
    void OnPlainEvent(const Event&, intptr_t sender, intptr_t) override { (m_owner.*m_handler)(sender); }

private:
    Owner& m_owner;
    const Handler m_handler;
};

} // namespace DataBinding
