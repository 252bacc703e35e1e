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
    : width(width), height(height), pixels(size_t(width) * height)
{
}

void MemoryBackEnd::FetchInput()
{
    glances = 0;
    if (script.empty())
        return;
    waited = 0;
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
    if (++glances >= glances_a_step)
        FetchInput();
}

void MemoryBackEnd::Wait(int milliseconds)
{
    if (!script.empty() || !waiting_screen_input().empty() || (post_more && post_more()))
        return;
    std::unique_lock lock(mutex);
    const bool timed = milliseconds >= 0;
    if (timed && holds_clock) {
        if (!wake)
            hold_clock(time += milliseconds);
        if ((waited += milliseconds) > longest_wait_for_timers)
            throw NothingToWaitFor("The program waits while only timers go on.");
        if (waited > longest_wait_for_timers / 2) // perhaps for a thread that a busy machine holds up
            woken.wait_for(lock, std::chrono::milliseconds(1 + milliseconds / 10), [this] { return wake; });
    } else {
        const auto limit = timed ? std::chrono::milliseconds(milliseconds) : longest_wait_for_threads;
        if (!woken.wait_for(lock, limit, [this] { return wake; }) && !timed)
            throw NothingToWaitFor("The program waits for input, and none will come.");
    }
    wake = false;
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
    const std::lock_guard lock(mutex);
    wake = true;
    woken.notify_one();
}

SIZE MemoryBackEnd::Size()
{
    return {width, height};
}

Surface MemoryBackEnd::Frame()
{
    return {width, height, width, pixels.data()};
}

std::vector<MonitorInfo> MemoryBackEnd::Monitors()
{
    const RECT bounds{0, 0, width, height};
    return {{bounds, bounds, true, {}}};
}

void MemoryBackEnd::SetSize(int32_t new_width, int32_t new_height)
{
    width = new_width;
    height = new_height;
    pixels.assign(size_t(width) * height, 0);
    redraw_screen({0, 0, width, height});
}

void MemoryBackEnd::OfferClipboard(ClipboardContents contents)
{
    clipboard = std::move(contents);
    clipboard_is_wanted = false;
    ++clipboard_changes;
}
