#pragma once

#include "tavolin/base/binding/events.h"

namespace DataBinding
{

// The first value of a click points to it; null: there is none.
class IClickSender : public IEventSender
{
public:
    virtual std::wstring GetValueText() const = 0;
};

// Answers the clicks of layouts that name it. Each subject has its own, as static objects.
class ClickResponder : public EventResponder
{
public:
    using Action = void (*)(const std::wstring& text); // of the button

    ClickResponder(const char* name, Action action) : EventResponder(name), m_action(action) {}
    void OnClick(intptr_t sender, intptr_t) override
    {
        const auto* const button = event_sender<const IClickSender>(sender);
        m_action(button ? button->GetValueText() : std::wstring());
    }

private:
    const Action m_action;
};

} // namespace DataBinding
