#include "platform/screen/back_end.h"
#include "platform/windows/message_queue.h"

#include <algorithm>

// Who has the keyboard, who has the mouse, and which top-level window is active.

namespace
{
void send_activation(NativeWindow* window, int how, NativeWindow* other)
{
    if (!live_window(window))
        return;
    SendMessage(window, WM_NCACTIVATE, how != WA_INACTIVE, LPARAM(other));
    if (live_window(window))
        SendMessage(window, WM_ACTIVATE, WPARAM(how), LPARAM(other));
}

bool can_be_active(const NativeWindow& window)
{
    return window.Visible() && window.Enabled() && !(window.extended_style & WS_EX_NOACTIVATE);
}
} // namespace

HWND SetFocus(HWND window)
{
    WindowSystem& system = window_system();
    NativeWindow* before = system.focus;
    if (window && (!live_window(window) || !top_level_of(*window).Enabled()))
        return nullptr;
    if (window == before)
        return before;
    if (window && &top_level_of(*window) != system.active)
        activate_window(&top_level_of(*window), WA_ACTIVE);
    if (system.focus == window)
        return before;
    NativeWindow* leaving = std::exchange(system.focus, window);
    if (live_window(leaving))
        SendMessage(leaving, WM_KILLFOCUS, WPARAM(window), 0);
    if (system.focus == window && live_window(window))
        SendMessage(window, WM_SETFOCUS, WPARAM(live_window(leaving)), 0);
    return live_window(before);
}

HWND GetFocus()
{
    return window_system().focus;
}

HWND SetCapture(HWND window)
{
    WindowSystem& system = window_system();
    NativeWindow* before = std::exchange(system.capture, live_window(window));
    if (before && before != window)
        SendMessage(before, WM_CAPTURECHANGED, 0, LPARAM(window));
    return live_window(before);
}

HWND GetCapture()
{
    return window_system().capture;
}

bool ReleaseCapture()
{
    SetCapture(nullptr);
    return true;
}

bool TrackMouseEvent(HWND window, UINT what)
{
    WindowSystem& system = window_system();
    if (!live_window(window))
        return false;
    if (!(what & TME_CANCEL))
        system.leave_watcher = window;
    else if (system.leave_watcher == window)
        system.leave_watcher = nullptr;
    return true;
}

void activate_window(NativeWindow* window, int how)
{
    WindowSystem& system = window_system();
    if (window == system.active)
        return;
    NativeWindow* leaving = system.active;
    if (live_window(leaving))
        leaving->last_focus = system.focus;
    system.active = window;
    send_activation(leaving, WA_INACTIVE, window);
    if (system.active != window)
        return;
    if (!window) {
        SetFocus(nullptr);
        return;
    }
    restack(*window, HWND_TOP);
    send_activation(window, how, leaving);
}

// The default answer to becoming active: the keyboard goes where it was.
void focus_active_window(NativeWindow& window)
{
    NativeWindow* last = live_window(window.last_focus);
    SetFocus(last && IsChild(&window, last) && IsWindowVisible(last) ? last : &window);
}

void activate_next_window(const NativeWindow& leaving)
{
    const auto& order = window_system().desktop.children;
    NativeWindow* next = leaving.owner && can_be_active(*leaving.owner) ? leaving.owner : nullptr;
    if (!next) {
        const auto found = std::find_if(order.begin(), order.end(), [&leaving](const NativeWindow* window) {
            return window != &leaving && can_be_active(*window);
        });
        next = found == order.end() ? nullptr : *found;
    }
    activate_window(next, WA_ACTIVE);
}

void set_application_active(bool active)
{
    WindowSystem& system = window_system();
    if (system.application_active == active)
        return;
    system.application_active = active;
    static NativeWindow* last_active = nullptr;
    if (!active) {
        ReleaseCapture();
        last_active = system.active;
        activate_window(nullptr, WA_INACTIVE);
    }
    const std::vector<NativeWindow*> windows = system.desktop.children;
    for (NativeWindow* window : windows)
        SendMessage(window, WM_ACTIVATEAPP, active, 0);
    if (!active)
        return;
    if (system.active) { // in the meantime, when no frame looked active
        SendMessage(system.active, WM_NCACTIVATE, true, 0);
        return;
    }
    NativeWindow* window = live_window(last_active) ? last_active : system.main_frame;
    if (window && can_be_active(*window))
        activate_window(window, WA_ACTIVE);
}

void forget_window(NativeWindow& window)
{
    WindowSystem& system = window_system();
    if (system.capture == &window)
        system.capture = nullptr;
    if (system.focus == &window)
        system.focus = nullptr;
    if (system.leave_watcher == &window)
        system.leave_watcher = nullptr;
    if (system.active == &window)
        activate_next_window(window);
    MessageQueue::Instance().Forget(window);
}

HWND SetActiveWindow(HWND window)
{
    NativeWindow* before = window_system().active;
    if (live_window(window) && can_be_active(*window))
        activate_window(&top_level_of(*window), WA_ACTIVE);
    return live_window(before);
}

HWND GetActiveWindow()
{
    return window_system().active;
}

HWND GetForegroundWindow()
{
    return window_system().application_active ? window_system().active : nullptr;
}

bool SetForegroundWindow(HWND window)
{
    if (window && !live_window(window))
        return false;
    if (!window_system().application_active)
        screen_back_end().BringToFront();
    if (window)
        SetActiveWindow(window);
    return true;
}
