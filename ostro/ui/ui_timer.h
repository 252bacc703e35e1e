#pragma once

#include <cstdint>
#include <functional>

// Calls a function again and again, while the UI thread dispatches messages. The function may end its own timer.
class UiTimer
{
public:
    UiTimer() = default;
    ~UiTimer() { Stop(); }
    UiTimer(const UiTimer&) = delete;
    UiTimer& operator=(const UiTimer&) = delete;

    void Start(uint32_t milliseconds, std::function<void()> tick); // afresh when it runs
    void Stop();
    bool Runs() const { return m_id != 0; }

private:
    uintptr_t m_id = 0;
};
