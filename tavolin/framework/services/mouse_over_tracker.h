#pragma once

#include "platform/windows/handles.h"
#include "tavolin/framework/core/unit_value.h"
#include "tavolin/framework/services/timer.h"

#include <vector>

// Tells windows when the pointer comes and goes although somebody else has it, and when a stroke passes over them.
namespace Framework
{

class IMouseTrackedObject
{
public:
    virtual ~IMouseTrackedObject() = default;
    virtual bool IsTrackingEnabled() = 0;
    virtual bool IsMouseOver() = 0;   // by what it was told
    virtual void OnPressedOver() = 0; // again and again while a stroke is over it
    virtual void OnPressReleased() = 0;
    virtual void OnPointerEnter() = 0;
    virtual void OnPointerLeave() = 0;
};

class MouseOverTracker : private ITimerClient
{
public:
    enum class Mode { Pressed, Hover }; // a tool is at work, or none

    MouseOverTracker();

    void Register(IMouseTrackedObject* object); // in the order in which they are told
    void Unregister(IMouseTrackedObject* object);
    void SetRect(IMouseTrackedObject* object, const Utility::Bounds& on_screen); // its edges count as inside

    void SetMode(Mode mode) { m_mode = mode; }
    void Reset(); // the stroke has ended

    bool IsPressedOverAny();
    void OnTimer() override;

protected:
    virtual POINT GetCursorPosition();
    virtual bool IsPrimaryButtonDown();

private:
    struct Entry {
        IMouseTrackedObject* object;
        Utility::Bounds place;
        bool pressed = false;
    };
    Entry* Find(const IMouseTrackedObject* object);

    std::vector<Entry> m_entries;
    Mode m_mode = Mode::Hover;
    Timer m_timer;
};

MouseOverTracker& get_mouse_over_tracker();

} // namespace Framework
