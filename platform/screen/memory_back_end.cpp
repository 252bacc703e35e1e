#include "platform/screen/memory_back_end.h"

#include "platform/screen/memory_screen.h"

#include <chrono>

namespace
{
constexpr auto longest_wait_for_threads = std::chrono::seconds(10);
constexpr int64_t longest_wait_for_timers = 600'000; // milliseconds of the held clock
constexpr int glances_a_step = 16;                   // a program that asks for nothing but the state still gets on
} // namespace

MemoryBackEnd::MemoryBackEnd(int32_t width, int32_t height)
    : m_width(width), m_height(height), m_pixels(size_t(width) * height)
{
}

void MemoryBackEnd::FetchInput()
{
    m_glances = 0;
    if (script.empty())
        return;
    m_waited = 0;
    Step step = std::move(script.front());
    script.pop_front();
    if (pace > 0) {
        hold_clock(time += pace);
        if (step.sample)
            step.sample->time = uint32_t(time);
        if (step.input)
            step.input->time = uint32_t(time);
        if (step.finger)
            step.finger->sample.time = uint32_t(time);
    }
    if (step.sample)
        post_pen_sample(*step.sample);
    if (step.input)
        post_screen_input(*step.input);
    if (step.finger)
        post_finger(*step.finger);
}

void MemoryBackEnd::Glance()
{
    if (++m_glances >= glances_a_step)
        FetchInput();
}

void MemoryBackEnd::Wait(int milliseconds)
{
    if (!script.empty() || !waiting_screen_input().empty() || (post_more && post_more()))
        return;
    std::unique_lock lock(m_mutex);
    const bool timed = milliseconds >= 0;
    if (timed && holds_clock) {
        if (!m_wake)
            hold_clock(time += milliseconds);
        if ((m_waited += milliseconds) > longest_wait_for_timers)
            throw NothingToWaitFor("The program waits while only timers go on.");
        if (m_waited > longest_wait_for_timers / 2) // perhaps for a thread that a busy machine holds up
            m_woken.wait_for(lock, std::chrono::milliseconds(1 + milliseconds / 10), [this] { return m_wake; });
    } else {
        const auto limit = timed ? std::chrono::milliseconds(milliseconds) : longest_wait_for_threads;
        if (!m_woken.wait_for(lock, limit, [this] { return m_wake; }) && !timed)
            throw NothingToWaitFor("The program waits for input, and none will come.");
    }
    m_wake = false;
}

void MemoryBackEnd::Pause(int milliseconds)
{
    if (holds_clock)
        hold_clock(time += milliseconds);
    else
        ScreenBackEnd::Pause(milliseconds);
}

void MemoryBackEnd::WakeUp()
{
    const std::lock_guard lock(m_mutex);
    m_wake = true;
    m_woken.notify_one();
}

SIZE MemoryBackEnd::Size()
{
    return {m_width, m_height};
}

Surface MemoryBackEnd::Frame()
{
    return {m_width, m_height, m_width, m_pixels.data()};
}

std::vector<MonitorInfo> MemoryBackEnd::Monitors()
{
    const RECT bounds{0, 0, m_width, m_height};
    return {{bounds, bounds, true, {}}};
}

void MemoryBackEnd::SetSize(int32_t new_width, int32_t new_height)
{
    m_width = new_width;
    m_height = new_height;
    m_pixels.assign(size_t(m_width) * m_height, 0);
    redraw_screen({0, 0, m_width, m_height});
}

void MemoryBackEnd::OfferClipboard(ClipboardContents contents)
{
    m_clipboard = std::move(contents);
    m_clipboard_is_wanted = false;
    ++m_clipboard_changes;
}
