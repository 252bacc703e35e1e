#pragma once

namespace Framework
{

class Object;

// The feedback of an element to the pointer. What stands in a group of elements lets the group decide who shows it.
class MouseResponder
{
public:
    using Step = void (MouseResponder::*)(MouseResponder* origin);

    virtual ~MouseResponder() = default;

    // `origin` is the responder on whose behalf the step runs.
    virtual void MouseDownStep(MouseResponder* origin) = 0;  // looks pressed
    virtual void MouseUpStep(MouseResponder* origin) = 0;    // the press ends
    virtual void MouseEnterStep(MouseResponder* origin) = 0; // looks hot
    virtual void MouseLeaveStep(MouseResponder* origin) = 0; // looks as always

    // By the parent when it is a responder, else by this one itself.
    void ForwardToParent(Object* parent, Step step);
};

} // namespace Framework
