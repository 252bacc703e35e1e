#include "tavolin/framework/palettes/fade.h"

#include "platform/windows/messages.h"

namespace Framework
{

AnimationTimer::AnimationTimer(std::function<bool(float)> step, std::function<void(float)> end)
    : m_step(std::move(step)), m_end(std::move(end))
{
}

void AnimationTimer::Start(float from, float to, float seconds)
{
    constexpr double period = 41; // milliseconds
    Stop();
    m_from = from;
    m_to = to;
    m_seconds = seconds;
    m_began = GetTickCount();
    const auto tick = [](void* self) { static_cast<AnimationTimer*>(self)->Tick(); };
    if (seconds <= 0 || !m_timer.Start(period, this, tick))
        Finish();
}

void AnimationTimer::Tick()
{
    const float share = float(GetTickCount() - m_began) / (m_seconds * 1000);
    if (share >= 1 || (m_step && !m_step(m_from + share * (m_to - m_from))))
        Finish();
}

void AnimationTimer::Finish()
{
    Stop();
    if (m_end)
        m_end(m_to);
}

} // namespace Framework
