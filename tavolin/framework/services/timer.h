#pragma once

#include "platform/windows/fine_timer.h"

#include <cstdint>

// Periodic timers of the interface. Both call on the UI thread; ticks that were missed count once.
namespace Framework
{

class ITimerClient
{
public:
    virtual ~ITimerClient() = default;
    virtual void OnTimer() = 0;
};

// Runs as long as it lives, and rests while another program is in front. The client outlives it.
class Timer
{
public:
    Timer(ITimerClient& client, uint32_t milliseconds);

private:
    FineTimer m_timer;
};

class ITimerFunctions
{
public:
    using Callback = void (*)(void* user_data);

    virtual ~ITimerFunctions() = default;
    virtual void Stop() = 0;
    virtual bool Start(double milliseconds, void* user_data, Callback callback) = 0;
};

// For animations. It refuses to start while layouts load or a modal operation holds the menus: what it would have moved
// is to be put at its end at once.
class HiResTriggerThreadTimer : public ITimerFunctions
{
public:
    void Stop() override { m_timer.Stop(); }
    bool Start(double milliseconds, void* user_data, Callback callback) override;

private:
    FineTimer m_timer;
};

void set_layout_loading(bool loading);

// Around many changes of the interface that no animation may come between; calls nest.
void suspend_timer_threads();
void resume_timer_threads();

} // namespace Framework
