#pragma once

#include "platform/windows/fine_timer.h"
#include "platform/windows/native_window.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

struct MessageFilter {
    HWND window;
    UINT first, last; // both 0: everything

    bool Admits(UINT message) const { return (first == 0 && last == 0) || (message >= first && message <= last); }
    bool Admits(const MSG& message) const;
};

// The number of a message that RegisterWindowMessageW knows; 0: nobody has asked for it.
UINT registered_message(const std::wstring& name);

// Where all messages wait. Order: calls from other threads, posted messages, input, painting, timers.
class MessageQueue
{
public:
    static MessageQueue& Instance();

    bool Next(const MessageFilter& filter, bool remove, MSG* message);
    void Wait(int64_t milliseconds); // below 0: until something comes

    void Post(const MSG& message); // from any thread
    void PostQuit(int code);
    LRESULT CallFromOtherThread(HWND window, UINT message, WPARAM w, LPARAM l);
    bool OnWindowThread() const { return std::this_thread::get_id() == m_thread; }
    void Forget(const NativeWindow& window);
    void DropPresses(HWND window); // and the wheel, as far as they wait by now; all else stays in its order

    uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TimerProc procedure);
    bool KillTimer(HWND window, uintptr_t id);
    void Add(FineTimer& timer) { m_fine_timers.push_back(&timer); }
    void Remove(FineTimer& timer) { std::erase(m_fine_timers, &timer); }
    int paused_fine_timers = 0;

    MSG latest{}; // as handed out last

private:
    struct Call {
        HWND window;
        UINT message;
        WPARAM w;
        LPARAM l;
        LRESULT answer = 0;
        bool done = false;
    };
    struct Timer {
        HWND window;
        uintptr_t id;
        UINT period;
        uint64_t due;
        TimerProc procedure;
    };

    bool TakePosted(const MessageFilter& filter, bool remove, MSG* message);
    bool TakeInput(const MessageFilter& filter, bool remove, MSG* message);
    void MakeInput(const MessageFilter& filter);
    bool TakePaint(const MessageFilter& filter, MSG* message);
    bool TakeTimer(const MessageFilter& filter, bool remove, MSG* message);
    void AnswerCalls();
    void RunFineTimers();
    int64_t TimeUntilNextTimer() const;

    std::thread::id m_thread = std::this_thread::get_id();
    std::mutex m_mutex; // for `m_posted` and `m_calls`
    std::condition_variable m_answered;
    std::deque<MSG> m_posted;
    std::deque<Call*> m_calls;
    std::deque<MSG> m_input; // already made of what the screen brought
    std::optional<int> m_quit_code;
    std::vector<Timer> m_timers;
    std::vector<FineTimer*> m_fine_timers;
    uintptr_t m_next_timer_id = 0x10000;
};

// Turns what the screen brought into the message for a window; hit tests, activation and cursor come on the way.
// Nothing when no window is to hear of it.
std::optional<MSG> message_from_input(const struct ScreenInput& input);

// Whether an input may become a message of the filter's range.
bool may_admit(const MessageFilter& filter, const ScreenInput& input);

// Whether a press or the wheel is meant for the window or a child of it. The press counts as the last one, then.
bool is_input_on(HWND window, const ScreenInput& input);

extern bool closing_accepted;
