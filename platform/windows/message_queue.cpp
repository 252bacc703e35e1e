#include "platform/windows/message_queue.h"

#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/windows/controls/tooltips.h"
#include "platform/windows/modal.h"

#include <algorithm>
#include <map>
#include <utility>

bool closing_accepted = true;

namespace
{
MSG message_now(HWND window, UINT message, WPARAM w, LPARAM l)
{
    return {window, message, w, l, GetTickCount(), screen_pointer()};
}

bool text_is_expected()
{
    if (GetCapture() && !IsWindowVisible(GetCapture())) // for an open menu or list, to which the keys go, too
        return false;
    const HWND keys_go_to = GetFocus() ? GetFocus() : GetActiveWindow();
    const LRESULT wanted = keys_go_to ? SendMessage(keys_go_to, WM_GETDLGCODE, 0, 0) : 0;
    return wanted & DLGC_WANTCHARS && !(wanted & DLGC_WANTALLKEYS); // the list of a combo box is open
}
} // namespace

bool MessageFilter::Admits(const MSG& message) const
{
    return Admits(message.message) && (!window || message.hwnd == window || IsChild(window, message.hwnd));
}

MessageQueue& MessageQueue::Instance()
{
    static MessageQueue queue;
    return queue;
}

bool MessageQueue::Next(const MessageFilter& filter, bool remove, MSG* message)
{
    AnswerCalls();
    screen_back_end().ExpectText(text_is_expected());
    fetch_screen_input();
    bool found = TakePosted(filter, remove, message) || TakeInput(filter, remove, message);
    if (!found && m_quit_code) {
        *message = message_now(nullptr, WM_QUIT, WPARAM(*m_quit_code), 0);
        if (remove)
            m_quit_code.reset();
        found = true;
    }
    if (!found)
        found = TakePaint(filter, message);
    if (!found) {
        present_screen(); // everything is painted
        found = TakeTimer(filter, remove, message) || TakePosted(filter, remove, message) ||
                TakePaint(filter, message); // fine timers may have caused more
    }
    if (found && remove)
        latest = *message;
    return found;
}

void MessageQueue::Wait(int64_t milliseconds)
{
    present_screen();
    const int64_t timer = TimeUntilNextTimer();
    if (timer >= 0 && (milliseconds < 0 || timer < milliseconds))
        milliseconds = timer;
    {
        const std::lock_guard lock(m_mutex);
        if (!m_posted.empty() || !m_calls.empty() || !m_input.empty() || m_quit_code)
            return;
    }
    if (milliseconds != 0 && waiting_screen_input().empty())
        wait_for_screen_input(int(std::min<int64_t>(milliseconds, INT32_MAX)));
}

void MessageQueue::Post(const MSG& message)
{
    const std::lock_guard lock(m_mutex);
    m_posted.push_back(message);
    if (!OnWindowThread())
        screen_back_end().WakeUp();
}

void MessageQueue::PostQuit(int code)
{
    m_quit_code = code;
}

LRESULT MessageQueue::CallFromOtherThread(HWND window, UINT message, WPARAM w, LPARAM l)
{
    Call call{window, message, w, l};
    std::unique_lock lock(m_mutex);
    m_calls.push_back(&call);
    screen_back_end().WakeUp();
    m_answered.wait(lock, [&call] { return call.done; });
    return call.answer;
}

void MessageQueue::AnswerCalls()
{
    std::unique_lock lock(m_mutex);
    while (!m_calls.empty()) {
        Call* call = m_calls.front();
        m_calls.pop_front();
        lock.unlock();
        const LRESULT answer = SendMessage(call->window, call->message, call->w, call->l);
        lock.lock();
        call->answer = answer;
        call->done = true;
        m_answered.notify_all();
    }
}

void MessageQueue::Forget(const NativeWindow& window)
{
    const auto is_for_it = [&window](const auto& entry) { return entry.window == &window; };
    const auto goes_to_it = [&window](const MSG& message) { return message.hwnd == &window; };
    std::erase_if(m_timers, is_for_it);
    std::erase_if(m_input, goes_to_it);
    const std::lock_guard lock(m_mutex);
    std::erase_if(m_posted, goes_to_it);
}

void MessageQueue::DropPresses(HWND window)
{
    fetch_screen_input();
    std::erase_if(m_input, [mouse = MessageFilter{window, WM_MOUSEFIRST, WM_MOUSELAST}](const MSG& made) {
        return mouse.Admits(made);
    });
    bool dropped[256] = {}; // buttons whose press went
    std::erase_if(waiting_screen_input(), [&](const ScreenInput& input) {
        bool& press_dropped = dropped[input.key & 0xFF];
        switch (input.kind) {
        case ScreenInput::Kind::ButtonDown:
            return press_dropped = is_input_on(window, input);
        case ScreenInput::Kind::ButtonUp: // wherever that is
            return std::exchange(press_dropped, false);
        case ScreenInput::Kind::Wheel:
            return is_input_on(window, input);
        default:
            return false;
        }
    });
}

bool MessageQueue::TakePosted(const MessageFilter& filter, bool remove, MSG* message)
{
    const std::lock_guard lock(m_mutex);
    const auto found = std::find_if(m_posted.begin(), m_posted.end(),
                                    [&filter](const MSG& waiting) { return filter.Admits(waiting); });
    if (found == m_posted.end())
        return false;
    *message = *found;
    if (remove)
        m_posted.erase(found);
    return true;
}

bool MessageQueue::TakeInput(const MessageFilter& filter, bool remove, MSG* message)
{
    const auto find = [&] {
        return std::find_if(m_input.begin(), m_input.end(), [&filter](const MSG& made) { return filter.Admits(made); });
    };
    auto found = find();
    if (found == m_input.end()) {
        MakeInput(filter);
        found = find();
    }
    if (found == m_input.end())
        return false;
    *message = *found;
    if (remove)
        m_input.erase(found);
    return true;
}

// Until there is one that the filter admits.
void MessageQueue::MakeInput(const MessageFilter& filter)
{
    auto& waiting = waiting_screen_input();
    for (size_t i = 0; i < waiting.size();) {
        if (!may_admit(filter, waiting[i])) {
            ++i;
            continue;
        }
        const ScreenInput next = std::move(waiting[i]);
        waiting.erase(waiting.begin() + ptrdiff_t(i));
        latest.pt = next.place; // what is sent on the way may ask for it
        latest.time = next.time;
        const std::optional<MSG> made = message_from_input(next); // may run other loops
        if (made && made->message >= WM_MOUSEFIRST && made->message <= WM_MOUSELAST)
            tooltips_see_mouse(made->hwnd, made->message, made->pt);
        if (made && (made->message == WM_KEYDOWN || made->message == WM_SYSKEYDOWN))
            tooltips_see_key(int(made->wParam));
        if (made)
            m_input.push_back(*made);
        if (made && filter.Admits(*made))
            return;
    }
}

bool MessageQueue::TakePaint(const MessageFilter& filter, MSG* message)
{
    if (!filter.Admits(WM_PAINT))
        return false;
    NativeWindow* window = next_window_to_paint(filter.window);
    if (window)
        *message = message_now(window, WM_PAINT, 0, 0);
    return window;
}

bool MessageQueue::TakeTimer(const MessageFilter& filter, bool remove, MSG* message)
{
    RunFineTimers();
    const uint64_t now = clock_milliseconds();
    Timer* first = nullptr;
    for (Timer& timer : m_timers)
        if (timer.due <= now && (!first || timer.due < first->due) && filter.Admits(WM_TIMER) &&
            (!filter.window || filter.window == timer.window || IsChild(filter.window, timer.window)))
            first = &timer;
    if (!first)
        return false;
    *message = message_now(first->window, WM_TIMER, first->id, LPARAM(first->procedure));
    if (remove)
        first->due = now + first->period;
    return true;
}

int64_t MessageQueue::TimeUntilNextTimer() const
{
    uint64_t due = UINT64_MAX;
    for (const Timer& timer : m_timers)
        due = std::min(due, timer.due);
    if (paused_fine_timers == 0)
        for (const FineTimer* timer : m_fine_timers)
            due = std::min(due, timer->m_due);
    if (due == UINT64_MAX)
        return -1;
    const uint64_t now = clock_milliseconds();
    return due > now ? int64_t(due - now) : 0;
}

uintptr_t MessageQueue::SetTimer(HWND window, uintptr_t id, UINT milliseconds, TimerProc procedure)
{
    if (!window)
        id = m_next_timer_id++;
    KillTimer(window, id);
    const UINT period = std::max(milliseconds, 1u);
    m_timers.push_back({window, id, period, clock_milliseconds() + period, procedure});
    return id ? id : 1;
}

bool MessageQueue::KillTimer(HWND window, uintptr_t id)
{
    return std::erase_if(m_timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; }) > 0;
}

void MessageQueue::RunFineTimers()
{
    if (paused_fine_timers > 0)
        return;
    const std::vector<FineTimer*> running = m_fine_timers;
    for (FineTimer* timer : running) {
        const bool still_runs = std::find(m_fine_timers.begin(), m_fine_timers.end(), timer) != m_fine_timers.end();
        const uint64_t now = clock_milliseconds();
        if (!still_runs || timer->m_due > now)
            continue;
        timer->m_due = now + timer->m_period;
        const std::function<void()> tick = timer->m_tick; // the tick may stop or destroy its timer
        tick();
    }
}

FineTimer::FineTimer() = default;

FineTimer::~FineTimer()
{
    Stop();
}

void FineTimer::Start(uint32_t milliseconds, std::function<void()> new_tick)
{
    Stop();
    m_period = std::max(milliseconds, 1u);
    m_due = clock_milliseconds() + m_period;
    m_tick = std::move(new_tick);
    MessageQueue::Instance().Add(*this);
}

void FineTimer::Stop()
{
    if (m_period == 0)
        return;
    m_period = 0;
    MessageQueue::Instance().Remove(*this);
}

void FineTimer::PauseAll()
{
    ++MessageQueue::Instance().paused_fine_timers;
}

void FineTimer::ResumeAll()
{
    --MessageQueue::Instance().paused_fine_timers;
}

int GetMessage(MSG* message, HWND window, UINT first, UINT last)
{
    MessageQueue& queue = MessageQueue::Instance();
    while (!queue.Next({window, first, last}, true, message))
        queue.Wait(-1);
    return message->message != WM_QUIT;
}

bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove)
{
    return MessageQueue::Instance().Next({window, first, last}, remove & PM_REMOVE, message);
}

bool WaitMessage()
{
    MessageQueue::Instance().Wait(-1);
    return true;
}

bool WaitMessageFor(uint32_t milliseconds)
{
    MessageQueue::Instance().Wait(milliseconds);
    return true;
}

LRESULT DispatchMessage(const MSG* message)
{
    if (message->message == WM_TIMER && message->lParam) {
        TimerProc(message->lParam)(message->hwnd, WM_TIMER, message->wParam, message->time);
        return 0;
    }
    return SendMessage(message->hwnd, message->message, message->wParam, message->lParam);
}

LRESULT SendMessage(HWND window, UINT message, WPARAM w, LPARAM l)
{
    MessageQueue& queue = MessageQueue::Instance();
    if (!queue.OnWindowThread())
        return queue.CallFromOtherThread(window, message, w, l);
    return live_window(window) ? window->procedure(window, message, w, l) : 0;
}

LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM w, LPARAM l)
{
    return procedure ? procedure(window, message, w, l) : 0;
}

bool PostMessage(HWND window, UINT message, WPARAM w, LPARAM l)
{
    MessageQueue& queue = MessageQueue::Instance();
    if (queue.OnWindowThread() && window && !live_window(window))
        return false;
    MSG posted{window, message, w, l, GetTickCount(), {}};
    if (queue.OnWindowThread())
        posted.pt = screen_pointer();
    queue.Post(posted);
    return true;
}

void PostQuitMessage(int code)
{
    MessageQueue::Instance().PostQuit(code);
}

namespace
{
std::map<std::wstring, UINT>& registered_names()
{
    static std::map<std::wstring, UINT> names;
    return names;
}
} // namespace

UINT RegisterWindowMessageW(const wchar_t* name)
{
    return registered_names().emplace(name, 0x8001 + UINT(registered_names().size())).first->second;
}

UINT registered_message(const std::wstring& name)
{
    const auto found = registered_names().find(name);
    return found == registered_names().end() ? 0 : found->second;
}

bool accept_closing(bool accept)
{
    return std::exchange(closing_accepted, accept);
}

bool closing_waits()
{
    MSG message;
    const bool before = accept_closing(true);
    const bool waits = PeekMessage(&message, nullptr, WM_SYSCOMMAND, WM_SYSCOMMAND, PM_NOREMOVE) &&
                       (message.wParam & ~WPARAM(15)) == SC_CLOSE;
    accept_closing(before);
    return waits;
}

uint32_t GetMessagePos()
{
    const POINT place = MessageQueue::Instance().latest.pt;
    return uint32_t(pack_words(place.x, place.y));
}

uint32_t GetMessageTime()
{
    return MessageQueue::Instance().latest.time;
}

uint32_t GetTickCount()
{
    return uint32_t(clock_milliseconds());
}

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TimerProc procedure)
{
    return window && !live_window(window) ? 0 : MessageQueue::Instance().SetTimer(window, id, milliseconds, procedure);
}

bool KillTimer(HWND window, uintptr_t id)
{
    return MessageQueue::Instance().KillTimer(window, id);
}
