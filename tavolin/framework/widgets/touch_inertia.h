#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <vector>

// A finger drags a palette, and lets go while it moves: the palette glides on, slows down, and stops inside the main
// window.

class IInertObject
{
public:
    virtual ~IInertObject() = default;
    virtual void InertiaStarted() {}
    virtual void MoveTo(float x, float y) = 0; // its corner on the screen
    virtual void Translated(float /*dx*/, float /*dy*/) {}
    virtual float GetX() = 0;
    virtual float GetY() = 0;

    bool InertiaRunning = false;
};

namespace Framework
{

// One direction of a glide, in pixels and milliseconds. At an edge it swings a little beyond, and comes to rest there.
struct GlideAxis {
    double start = 0, velocity = 0;
    double deceleration = 0;  // never below 0
    double low = 0, high = 0; // the edges

    double At(double time) const;
    double Duration() const;

private:
    double FreeDuration() const { return deceleration > 0 ? (velocity < 0 ? -velocity : velocity) / deceleration : 0; }
    double FreeAt(double time) const;
    double TimeToEdge(double edge) const; // below 0: it does not come that far
};

} // namespace Framework

class TouchInertiaHandler
{
public:
    TouchInertiaHandler(HWND window, uintptr_t timer, IInertObject* target);
    ~TouchInertiaHandler() { Stop(); }
    TouchInertiaHandler(const TouchInertiaHandler&) = delete;
    TouchInertiaHandler& operator=(const TouchInertiaHandler&) = delete;

    bool Start();
    void Stop();
    void EndGlide();                                      // the palette stays where it is
    bool HandleMessage(UINT message, WPARAM w, LPARAM l); // of its window; false: it is for somebody else

private:
    struct Sample {
        double time;
        POINT place;
    };

    void FingerDown(POINT place);
    void FingerMove(POINT place);
    void FingerUp();
    void Process(); // one step of the glide

    const HWND m_window;
    const uintptr_t m_timer;
    IInertObject* const m_target;
    int m_finger = -1;
    POINT m_grip = {}; // the finger's place in the palette
    std::vector<Sample> m_samples;
    Framework::GlideAxis m_x, m_y;
    double m_released = 0;
};
