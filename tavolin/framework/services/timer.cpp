#include "tavolin/framework/services/timer.h"

#include "platform/windows/window.h"

#include <algorithm>

namespace Framework
{

namespace
{

bool starts_are_held = false;

} // namespace

Timer::Timer(ITimerClient& client, uint32_t milliseconds)
{
    m_timer.Start(std::max(milliseconds, 1U), [&client] {
        if (GetForegroundWindow())
            client.OnTimer();
    });
}

bool HiResTriggerThreadTimer::Start(double milliseconds, void* user_data, Callback callback)
{
    constexpr double longest = 3600 * 1000;
    if (starts_are_held || !(milliseconds >= 1 && milliseconds <= longest))
        return false;
    m_timer.Start(uint32_t(milliseconds), [=] {
        if (callback)
            callback(user_data);
    });
    return true;
}

void set_layout_loading(bool loading)
{
    starts_are_held = loading;
}

void suspend_timer_threads()
{
    FineTimer::PauseAll();
}

void resume_timer_threads()
{
    FineTimer::ResumeAll();
}

} // namespace Framework
