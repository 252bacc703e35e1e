#pragma once

#include "platform/toolbox/types.h"
#include "platform/windows/handles.h"

#include <string>
#include <vector>

// The monitors of the desktop: where they are, which one shows something, and how windows are brought into view.
// Rectangles are in screen coordinates.
class MonitorManager
{
public:
    static MonitorManager& Instance();

    void Refresh(); // asks the desktop again

    int Count() const { return int(m_monitors.size()); }
    Rect MonitorRect(int number) const;              // empty for others
    std::wstring ProfileName(int number) const;      // colour profile; empty: none known
    int MonitorIndexForRect(const Rect& rect) const; // the one that shows most of it; 0 when none does
    Rect MonitorRectForRect(const Rect& rect) const { return MonitorRect(MonitorIndexForRect(rect)); }
    Rect MainMonitorRect(); // where the program is now; asks the desktop again
    Rect DesktopBounds() const;

    // Both tell whether they moved the rectangle.
    bool FitRectToMonitor(Rect& rect) const;
    bool FitRectToDesktop(Rect& rect, bool whole) const; // or as soon as any part of it can be seen

    void CenterWindowOnMainMonitor(HWND window);

    double ScreenDpi() const;
    double MenuHeight() const;

private:
    MonitorManager() { Refresh(); }

    struct Monitor {
        Rect bounds = {};
        std::wstring profile;
    };
    std::vector<Monitor> m_monitors;
};
