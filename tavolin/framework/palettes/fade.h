#pragma once

#include "tavolin/framework/services/timer.h"

#include <cstdint>
#include <functional>

namespace Framework
{

// A value on its way from one number to another. A new way takes the place of the one that is running.
class AnimationTimer
{
public:
    // `step` gets the values on the way; false: on to the end. `end` gets the last value. Without time, or while
    // animations are held, the end comes at once.
    AnimationTimer(std::function<bool(float)> step, std::function<void(float)> end);

    void Start(float from, float to, float seconds);
    void Stop() { m_timer.Stop(); }

private:
    void Tick();
    void Finish();

    const std::function<bool(float)> m_step;
    const std::function<void(float)> m_end;
    float m_from = 0, m_to = 0, m_seconds = 0;
    uint32_t m_began = 0;
    HiResTriggerThreadTimer m_timer;
};

} // namespace Framework
