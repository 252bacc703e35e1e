#pragma once

#include "platform/screen/screen.h"
#include "platform/screen/surface.h"
#include "platform/screen/x11/connection.h"
#include "platform/screen/x11/monitor_profiles.h"
#include "platform/windows/handles.h"

#include <X11/Xutil.h>

#include <string>
#include <vector>

namespace x11
{
// What the window asks of the window manager, and hears from it.
class WindowManager
{
public:
    explicit WindowManager(const Connection& connection);

    void SetTitle(const std::wstring& title);
    void SetIcon(const Surface& icon);
    void SetProgress(int percent);
    void SetMinimumSize(int32_t width, int32_t height);
    RECT Place() const; // without the frame, on the display
    bool SetPlace(const RECT& place);
    void SetMaximized(bool maximized);
    void BeforeShowing();
    bool HasItsSize(SIZE now) const; // false: it is shown to be maximized, and isn't yet
    bool IsOnAnotherDesktop() const; // and is shown only when somebody goes there
    void AfterShowing();             // asks again for what some window managers heed only now
    void SetFramed(bool framed);     // by the window manager
    void SetMinimized(bool minimized);
    bool IsMaximized() const;
    void BringToFront();
    bool IsCloseRequest(const XEvent& event) const;
    bool AnswerPing(const XEvent& event) const;

private:
    void Ask(Atom message, long first, long second = 0, long third = 0, long fourth = 0);
    bool Lists(Window window, Atom property, Atom wanted) const;

    const Connection& m_connection;
    XSizeHints m_size_hints{};
    SIZE m_smaller{}; // in which it is shown to be maximized
    int m_shown_progress = 0;
    bool m_maximize_when_shown = false;
    Atom m_protocols, m_delete_window, m_ping, m_state, m_maximized_wide, m_maximized_high, m_active;
};

RECT work_area(const Connection& connection);
// What the monitors show of the window; in its coordinates, the primary one first. All of it when none shows any.
std::vector<MonitorInfo> monitors_under(const Connection& connection, const RECT& window, MonitorProfiles& profiles);
SIZE largest_monitor(const Connection& connection);
double pixels_per_inch(const Connection& connection);
} // namespace x11
