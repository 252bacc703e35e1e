#include "tavolin/framework/widgets/touch_inertia.h"

#include "platform/screen/clock.h"
#include "platform/windows/messages.h"
#include "platform/windows/touch.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/program_windows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double slowdown = 0.003;     // pixels per square millisecond
constexpr double farthest_swing = 100; // pixels beyond an edge
constexpr double swing_time = 320, swing_share = 60;
constexpr double measured_time = 100; // before the finger was lifted
constexpr UINT step_period = 10;

double now()
{
    return double(clock_milliseconds());
}

} // namespace

// --- The way that it takes

namespace Framework
{

double GlideAxis::FreeAt(double time) const
{
    const double t = std::min(time, FreeDuration());
    return start + velocity * t - std::copysign(deceleration, velocity) * t * t / 2;
}

double GlideAxis::TimeToEdge(double edge) const
{
    const double way = std::abs(edge - start), speed = std::abs(velocity);
    const double left = speed * speed - 2 * deceleration * way;
    if (velocity == 0 || (edge - start) * velocity < 0 || left < 0)
        return -1;
    return deceleration > 0 ? (speed - std::sqrt(left)) / deceleration : way / speed;
}

double GlideAxis::At(double time) const
{
    const double edge = velocity < 0 ? low : high;
    const double reached = TimeToEdge(edge);
    if (reached < 0 || time < reached)
        return std::clamp(FreeAt(time), std::min(low, start), std::max(high, start));
    const double speed = std::abs(velocity) - deceleration * reached;
    const double swing = std::min(farthest_swing, speed * swing_share);
    const double share = std::min((time - reached) / swing_time, 1.0);
    return edge + std::copysign(swing, velocity) * std::sin(share * std::numbers::pi);
}

double GlideAxis::Duration() const
{
    const double reached = TimeToEdge(velocity < 0 ? low : high);
    return reached < 0 ? FreeDuration() : reached + swing_time;
}

} // namespace Framework

// --- The finger

TouchInertiaHandler::TouchInertiaHandler(HWND window, uintptr_t timer, IInertObject* target)
    : m_window(window), m_timer(timer), m_target(target)
{
}

bool TouchInertiaHandler::Start()
{
    m_target->InertiaRunning = false;
    return RegisterTouchWindow(m_window, 0);
}

void TouchInertiaHandler::Stop()
{
    if (!IsWindow(m_window))
        return;
    EndGlide();
    UnregisterTouchWindow(m_window);
}

bool TouchInertiaHandler::HandleMessage(UINT message, WPARAM w, LPARAM l)
{
    if (message == WM_TIMER && w == m_timer) {
        Process();
        return true;
    }
    if (message != WM_TOUCH)
        return false;
    const TouchInput touch = touch_of(w, l);
    if ((touch.flags & TOUCHEVENTF_DOWN) && m_finger < 0) {
        m_finger = touch.finger;
        FingerDown(touch.place);
    } else if (touch.finger == m_finger) {
        FingerMove(touch.place);
        if (touch.flags & TOUCHEVENTF_UP)
            FingerUp();
    }
    return true;
}

void TouchInertiaHandler::FingerDown(POINT place)
{
    EndGlide();
    m_target->InertiaStarted();
    RECT palette = {};
    GetWindowRect(m_window, &palette);
    m_grip = {place.x - palette.left, place.y - palette.top};
    m_samples = {{now(), place}};
}

void TouchInertiaHandler::FingerMove(POINT place)
{
    m_samples.push_back({now(), place});
    m_target->MoveTo(float(place.x - m_grip.x), float(place.y - m_grip.y));
}

void TouchInertiaHandler::FingerUp()
{
    m_finger = -1;
    m_released = now();
    std::erase_if(m_samples, [this](const Sample& sample) { return sample.time < m_released - measured_time; });
    if (m_samples.size() < 2)
        return;
    const Sample &first = m_samples.front(), &last = m_samples.back();
    const double time = std::max(last.time - first.time, 1.0);
    const double vx = (last.place.x - first.place.x) / time, vy = (last.place.y - first.place.y) / time;
    const double speed = std::hypot(vx, vy);
    if (speed == 0)
        return;

    RECT palette = {}, room = {};
    GetWindowRect(m_window, &palette);
    GetWindowRect(program_windows().client, &room);
    const auto axis = [speed](int start, double velocity, int low, int high) {
        return Framework::GlideAxis{double(start), velocity, slowdown * std::abs(velocity) / speed, double(low),
                                    double(std::max(low, high))};
    };
    m_x = axis(palette.left, vx, room.left, room.right - (palette.right - palette.left));
    m_y = axis(palette.top, vy, room.top, room.bottom - (palette.bottom - palette.top));
    m_target->InertiaRunning = true;
    SetTimer(m_window, m_timer, step_period, nullptr);
}

void TouchInertiaHandler::Process()
{
    if (!m_target->InertiaRunning)
        return;
    const double time = now() - m_released;
    const auto x = float(m_x.At(time)), y = float(m_y.At(time));
    m_target->Translated(x - m_target->GetX(), y - m_target->GetY());
    m_target->MoveTo(x, y);
    if (time >= std::max(m_x.Duration(), m_y.Duration()))
        EndGlide();
}

void TouchInertiaHandler::EndGlide()
{
    m_target->InertiaRunning = false;
    KillTimer(m_window, m_timer);
}
