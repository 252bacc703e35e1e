#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/services/background.h"
#include "platform/windows/window.h"

#include <systemd/sd-bus.h>
#include <unistd.h>

#include <chrono>
#include <semaphore>

// The session's manager tells everybody before the machine sleeps, and waits for those who hold a lock.

namespace
{

constexpr char service[] = "org.freedesktop.login1", path[] = "/org/freedesktop/login1",
               manager[] = "org.freedesktop.login1.Manager";
constexpr UINT going_to_sleep = WM_USER + 1;
constexpr auto longest_answer = std::chrono::seconds(4); // the machine sleeps after five

HWND listener = nullptr, told_window = nullptr;
std::binary_semaphore answered{0};
int sleep_lock = -1; // of the thread

LRESULT answer_listener(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (message != going_to_sleep)
        return DefWindowProcW(window, message, w, l);
    SendMessage(told_window, WM_POWERBROADCAST, PBT_APMSUSPEND, 0);
    answered.release();
    return 0;
}

void hold_sleep_back(sd_bus* bus)
{
    sd_bus_message* reply = nullptr;
    int lock = -1;
    if (sd_bus_call_method(bus, service, path, manager, "Inhibit", nullptr, &reply, "ssss", "sleep", "Tavolin",
                           "Saving", "delay") >= 0 &&
        sd_bus_message_read(reply, "h", &lock) >= 0)
        sleep_lock = dup(lock);
    sd_bus_message_unref(reply);
}

int prepare_for_sleep(sd_bus_message* message, void*, sd_bus_error*)
{
    int sleeps = 0;
    if (sd_bus_message_read(message, "b", &sleeps) < 0)
        return 0;
    if (!sleeps) {
        hold_sleep_back(sd_bus_message_get_bus(message)); // the next time
        return 0;
    }
    while (answered.try_acquire()) // too late, last time
        ;
    PostMessage(listener, going_to_sleep, 0, 0);
    static_cast<void>(answered.try_acquire_for(longest_answer));
    if (sleep_lock >= 0)
        close(sleep_lock);
    sleep_lock = -1;
    return 0;
}

void listen_to_manager()
{
    sd_bus* bus = nullptr;
    if (sd_bus_open_system(&bus) < 0 ||
        sd_bus_match_signal(bus, nullptr, nullptr, path, manager, "PrepareForSleep", prepare_for_sleep, nullptr) < 0)
        return; // there is no such manager
    hold_sleep_back(bus);
    for (int work = 0; work >= 0;) {
        work = sd_bus_process(bus, nullptr);
        if (work == 0)
            work = sd_bus_wait(bus, UINT64_MAX);
    }
}

} // namespace

void tell_window_of_sleep(HWND window)
{
    constexpr const wchar_t* listener_class = L"SleepListener";
    told_window = window;
    if (listener || !RegisterClass({.name = listener_class, .procedure = answer_listener}))
        return;
    listener = CreateWindowExW(0, listener_class, L"", WS_POPUP, 0, 0, 0, 0, nullptr, 0, nullptr, nullptr);
    run_in_background(listen_to_manager);
}
