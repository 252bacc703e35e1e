#pragma once

#include "tavolin/base/binding/events.h"

#include <string>

// Who answers clicks in layouts that go to the painting code, by the names that layouts use. A click brings its button.
namespace Framework
{

// The first value of a click points to it; null: there is none.
class IClickSender : public DataBinding::IEventSender
{
public:
    virtual std::wstring GetValueText() const = 0;
};

void create_click_responders(); // start-up step

} // namespace Framework
