#include "tavolin/base/windows/monitor_manager.h"

#include "platform/screen/screen.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/upcalls/document_windows.h"

#include <algorithm>

namespace
{

constexpr Rect assumed_monitor = {0, 0, 768, 1024};
constexpr double menu_share = 0.8;

Rect to_toolbox(const RECT& rect)
{
    const auto cut = [](int value) { return int16_t(std::clamp(value, INT16_MIN + 0, INT16_MAX + 0)); };
    return {cut(rect.top), cut(rect.left), cut(rect.bottom), cut(rect.right)};
}

int32_t shared_area(const Rect& a, const Rect& b)
{
    Rect shared;
    SectRect(&a, &b, &shared);
    return int32_t(shared.right - shared.left) * (shared.bottom - shared.top);
}

// How far a span moves to lie within another; its end comes first.
int shift_into(int from, int to, int low, int high)
{
    return to > high ? high - to : from < low ? low - from : 0;
}

// The hidden part of a span lies at one of its ends: the way that brings it into view.
int shift_of_hidden(int from, int to, int hidden_from, int hidden_to)
{
    const bool at_start = hidden_from == from;
    const bool at_end = hidden_to == to;
    const int length = hidden_to - hidden_from;
    return at_start == at_end ? 0 : at_start ? length : -length;
}

struct ScopedRegion {
    ScopedRegion() : region(NewRgn()) {}
    ~ScopedRegion() { DisposeRgn(region); }
    ScopedRegion(const ScopedRegion&) = delete;
    ScopedRegion& operator=(const ScopedRegion&) = delete;

    const RgnHandle region;
};

} // namespace

MonitorManager& MonitorManager::Instance()
{
    static MonitorManager manager;
    return manager;
}

void MonitorManager::Refresh()
{
    m_monitors.clear();
    for (const MonitorInfo& monitor : screen_monitors())
        m_monitors.push_back({to_toolbox(monitor.bounds), monitor.profile_path});
    if (m_monitors.empty())
        m_monitors.push_back({assumed_monitor, {}});
    std::vector<Rect> bounds;
    for (const Monitor& monitor : m_monitors)
        bounds.push_back(monitor.bounds);
    Qmw_CalculateGrayRgn(bounds);
}

Rect MonitorManager::MonitorRect(int number) const
{
    return number >= 0 && number < Count() ? m_monitors[size_t(number)].bounds : Rect{};
}

std::wstring MonitorManager::ProfileName(int number) const
{
    return number >= 0 && number < Count() ? m_monitors[size_t(number)].profile : std::wstring();
}

int MonitorManager::MonitorIndexForRect(const Rect& rect) const
{
    const auto most = std::ranges::max_element(
        m_monitors, {}, [&](const Monitor& monitor) { return shared_area(monitor.bounds, rect); });
    return int(most - m_monitors.begin());
}

Rect MonitorManager::MainMonitorRect()
{
    Refresh(); // the window may have been moved
    constexpr int corner_width = 500, corner_height = 50;
    RECT frame = {};
    GetWindowRect(program_windows().main, &frame);
    Rect shown = to_toolbox(frame);
    if (const Rect* const window = current_document_place()) {
        SectRect(&shown, window, &shown);
    } else {
        shown = to_toolbox({frame.left, frame.top, frame.left + corner_width, frame.top + corner_height});
    }
    return MonitorRectForRect(shown);
}

Rect MonitorManager::DesktopBounds() const
{
    return (*GetGrayRgn())->bounds;
}

bool MonitorManager::FitRectToMonitor(Rect& rect) const
{
    const Rect monitor = MonitorRectForRect(rect);
    const int dh = shift_into(rect.left, rect.right, monitor.left, monitor.right);
    const int dv = shift_into(rect.top, rect.bottom, monitor.top, monitor.bottom);
    MacOffsetRect(&rect, int16_t(dh), int16_t(dv));
    return dh || dv;
}

bool MonitorManager::FitRectToDesktop(Rect& rect, bool whole) const
{
    const ScopedRegion all, seen, hidden;
    RectRgn(all.region, &rect);
    SectRgn(all.region, GetGrayRgn(), seen.region);
    if (whole ? EqualRgn(seen.region, all.region) : !EmptyRgn(seen.region))
        return false;
    DiffRgn(all.region, seen.region, hidden.region);
    const Rect away = (*hidden.region)->bounds;
    int dv = shift_of_hidden(rect.top, rect.bottom, away.top, away.bottom);
    int dh = shift_of_hidden(rect.left, rect.right, away.left, away.right);
    if (!dv && !dh) {
        const Rect desktop = DesktopBounds();
        dv = shift_into(rect.top, rect.bottom, desktop.top, desktop.bottom);
        dh = shift_into(rect.left, rect.right, desktop.left, desktop.right);
    }
    MacOffsetRect(&rect, int16_t(dh), int16_t(dv));
    return true;
}

void MonitorManager::CenterWindowOnMainMonitor(HWND window)
{
    constexpr int left_of_centre = 9;
    const Rect monitor = MainMonitorRect();
    RECT place = {};
    GetWindowRect(window, &place);
    const int width = place.right - place.left;
    const int height = place.bottom - place.top;
    MoveWindow(window, monitor.left + (monitor.right - monitor.left - width) / 2 - left_of_centre,
               monitor.top + (monitor.bottom - monitor.top - height) / 2, width, height, true);
}

double MonitorManager::ScreenDpi() const
{
    return screen_pixels_per_inch();
}

double MonitorManager::MenuHeight() const
{
    return menu_share * GetSystemMetrics(SM_CYMENU);
}
