#pragma once

#include <cstdint>
#include <functional>

// A periodic timer for animations. It calls on the UI thread, also inside modal loops; ticks that were missed
// count once.
class FineTimer
{
public:
    FineTimer();
    ~FineTimer();
    FineTimer(const FineTimer&) = delete;
    FineTimer& operator=(const FineTimer&) = delete;

    void Start(uint32_t milliseconds, std::function<void()> tick); // starts afresh when it runs already
    void Stop();
    bool Running() const { return m_period != 0; }

    // Pauses and resumes all fine timers; calls nest.
    static void PauseAll();
    static void ResumeAll();

private:
    friend class MessageQueue;

    uint32_t m_period = 0;
    uint64_t m_due = 0;
    std::function<void()> m_tick;
};
