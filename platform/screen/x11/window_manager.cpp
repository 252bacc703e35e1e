#include "platform/screen/x11/window_manager.h"

#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"

#include <X11/Xatom.h>
#include <X11/Xresource.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

namespace x11
{
namespace
{
constexpr char program_name[] = "tavolin";

// No larger than any monitor: the window manager chooses one.
SIZE fit_each_monitor(const Connection& connection, SIZE size)
{
    int count = 0;
    XRRMonitorInfo* const all = XRRGetMonitors(connection.display, connection.root, True, &count);
    for (int i = 0; i < count; ++i)
        size = {std::min(size.cx, all[i].width), std::min(size.cy, all[i].height)};
    XRRFreeMonitors(all);
    return size;
}
} // namespace

WindowManager::WindowManager(const Connection& connection)
    : m_connection(connection),
      m_protocols(connection.Intern("WM_PROTOCOLS")),
      m_delete_window(connection.Intern("WM_DELETE_WINDOW")),
      m_ping(connection.Intern("_NET_WM_PING")),
      m_state(connection.Intern("_NET_WM_STATE")),
      m_maximized_wide(connection.Intern("_NET_WM_STATE_MAXIMIZED_HORZ")),
      m_maximized_high(connection.Intern("_NET_WM_STATE_MAXIMIZED_VERT")),
      m_active(connection.Intern("_NET_ACTIVE_WINDOW"))
{
    Atom understood[] = {m_delete_window, m_ping};
    XSetWMProtocols(connection.display, connection.window, understood, 2);
    const long process = getpid();
    XChangeProperty(connection.display, connection.window, connection.Intern("_NET_WM_PID"), XA_CARDINAL, 32,
                    PropModeReplace, reinterpret_cast<const uint8_t*>(&process), 1);
    char name[sizeof program_name];
    std::memcpy(name, program_name, sizeof name);
    XClassHint program{name, name};
    XWMHints hints{};
    hints.flags = InputHint;
    hints.input = True;
    XSetWMProperties(connection.display, connection.window, nullptr, nullptr, nullptr, 0, nullptr, &hints, &program);
}

void WindowManager::SetTitle(const std::wstring& title)
{
    const std::string text = wide_to_utf8(without_broken_bytes(title));
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    const Atom utf8 = m_connection.Intern("UTF8_STRING");
    for (const char* name : {"_NET_WM_NAME", "WM_NAME"})
        XChangeProperty(m_connection.display, m_connection.window, m_connection.Intern(name), utf8, 8, PropModeReplace,
                        bytes, int(text.size()));
}

void WindowManager::SetIcon(const Surface& icon)
{
    std::vector<long> values{icon.width, icon.height}; // Xlib takes items of 32 bits as longs
    for (int32_t y = 0; y < icon.height; ++y)
        for (int32_t x = 0; x < icon.width; ++x) {
            const uint32_t pixel = icon.row(y)[x], alpha = pixel >> 24;
            const auto straight = [alpha](uint32_t channel) {
                return alpha ? std::min(255u, channel * 255 / alpha) : 0;
            };
            values.push_back(long(alpha << 24 | straight(pixel >> 16 & 255) << 16 | straight(pixel >> 8 & 255) << 8 |
                                  straight(pixel & 255)));
        }
    XChangeProperty(m_connection.display, m_connection.window, m_connection.Intern("_NET_WM_ICON"), XA_CARDINAL, 32,
                    PropModeReplace, reinterpret_cast<const uint8_t*>(values.data()), int(values.size()));
}

// Panels that know this hint draw it on the program's button.
void WindowManager::SetProgress(int percent)
{
    if (std::exchange(m_shown_progress, percent) == percent)
        return;
    const Atom hint = m_connection.Intern("_NET_WM_XAPP_PROGRESS");
    const long value = percent;
    if (percent)
        XChangeProperty(m_connection.display, m_connection.window, hint, XA_CARDINAL, 32, PropModeReplace,
                        reinterpret_cast<const uint8_t*>(&value), 1);
    else
        XDeleteProperty(m_connection.display, m_connection.window, hint);
    XFlush(m_connection.display);
}

void WindowManager::SetMinimumSize(int32_t width, int32_t height)
{
    m_size_hints.flags |= PMinSize;
    m_size_hints.min_width = width;
    m_size_hints.min_height = height;
    XSetWMNormalHints(m_connection.display, m_connection.window, &m_size_hints);
}

RECT WindowManager::Place() const
{
    XWindowAttributes attributes;
    int left = 0, top = 0;
    Window child;
    if (!XGetWindowAttributes(m_connection.display, m_connection.window, &attributes))
        return {}; // the display is lost
    XTranslateCoordinates(m_connection.display, m_connection.window, m_connection.root, 0, 0, &left, &top, &child);
    return {left, top, left + attributes.width, top + attributes.height};
}

bool WindowManager::SetPlace(const RECT& place)
{
    constexpr int least_shown = 100; // enough to take hold of
    const int width = place.right - place.left, height = place.bottom - place.top;
    int count = 0;
    XRRMonitorInfo* const all = XRRGetMonitors(m_connection.display, m_connection.root, True, &count);
    const bool is_shown = std::any_of(all, all + count, [&](const XRRMonitorInfo& monitor) {
        return std::min(monitor.x + monitor.width, int(place.right)) - std::max(monitor.x, int(place.left)) >=
                   least_shown &&
               place.top >= monitor.y && place.top + least_shown <= monitor.y + monitor.height;
    });
    // Its frame would hang over the edge.
    const bool was_full_screen = std::any_of(all, all + count, [&](const XRRMonitorInfo& monitor) {
        return place.left == monitor.x && place.top == monitor.y && width == monitor.width && height == monitor.height;
    });
    XRRFreeMonitors(all);
    XWindowAttributes desktop; // a larger monitor may be gone
    const bool has_room = XGetWindowAttributes(m_connection.display, m_connection.root, &desktop) &&
                          width <= desktop.width && height <= desktop.height;
    if (!is_shown || was_full_screen || !has_room || width < m_size_hints.min_width || height < m_size_hints.min_height)
        return false;
    // The place is that of the window itself, whatever frame comes around it.
    m_size_hints.flags |= USPosition | USSize | PWinGravity;
    m_size_hints.win_gravity = StaticGravity;
    m_size_hints.x = place.left;
    m_size_hints.y = place.top;
    m_size_hints.width = width;
    m_size_hints.height = height;
    XSetWMNormalHints(m_connection.display, m_connection.window, &m_size_hints);
    XMoveResizeWindow(m_connection.display, m_connection.window, place.left, place.top, unsigned(width),
                      unsigned(height));
    return true;
}

void WindowManager::Ask(Atom message, long first, long second, long third, long fourth)
{
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = m_connection.window;
    event.xclient.message_type = message;
    event.xclient.format = 32;
    event.xclient.data.l[0] = first;
    event.xclient.data.l[1] = second;
    event.xclient.data.l[2] = third;
    event.xclient.data.l[3] = fourth;
    XSendEvent(m_connection.display, m_connection.root, 0, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XFlush(m_connection.display);
}

// A window manager reads the wish of a window that is not shown yet, and takes messages only later. Not all read it.
void WindowManager::SetMaximized(bool maximized)
{
    XWindowAttributes attributes;
    XGetWindowAttributes(m_connection.display, m_connection.window, &attributes);
    const long both[] = {long(m_maximized_wide), long(m_maximized_high)};
    m_maximize_when_shown = maximized && attributes.map_state == IsUnmapped;
    if (attributes.map_state == IsUnmapped)
        XChangeProperty(m_connection.display, m_connection.window, m_state, XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const uint8_t*>(both), maximized ? 2 : 0);
    Ask(m_state, maximized, long(m_maximized_wide), long(m_maximized_high), 1);
}

// For later, when it is no longer maximized. What lies on two monitors may be maximized on the wrong one.
void WindowManager::BeforeShowing()
{
    m_smaller = {};
    if (!m_maximize_when_shown || !Lists(m_connection.root, m_connection.Intern("_NET_SUPPORTED"), m_maximized_wide))
        return;
    const RECT area = work_area(m_connection);
    const SIZE whole{area.right - area.left, area.bottom - area.top};
    if (whole.cx <= m_size_hints.min_width && whole.cy <= m_size_hints.min_height)
        return;
    const auto [width, height] = fit_each_monitor(m_connection, whole);
    m_smaller = {std::max(width * 3 / 4, m_size_hints.min_width), std::max(height * 3 / 4, m_size_hints.min_height)};
    XMoveResizeWindow(m_connection.display, m_connection.window, area.left + (width - m_smaller.cx) / 2,
                      area.top + (height - m_smaller.cy) / 2, unsigned(m_smaller.cx), unsigned(m_smaller.cy));
    if (width == whole.cx && height == whole.cy) { // else the monitor is not ours to choose
        m_size_hints.flags |= PPosition;           // some look for a free corner, and forget the frame
        XSetWMNormalHints(m_connection.display, m_connection.window, &m_size_hints);
    }
}

bool WindowManager::HasItsSize(SIZE now) const
{
    return now.cx != m_smaller.cx || now.cy != m_smaller.cy;
}

bool WindowManager::IsOnAnotherDesktop() const
{
    const std::vector<uint8_t> all(4, 0xFF);
    const auto own = read_property(m_connection, m_connection.window, m_connection.Intern("_NET_WM_DESKTOP")).bytes;
    const auto shown =
        read_property(m_connection, m_connection.root, m_connection.Intern("_NET_CURRENT_DESKTOP")).bytes;
    return own.size() == 4 && shown.size() == 4 && own != all && own != shown; // not all tell which one is shown
}

void WindowManager::AfterShowing()
{
    if (m_maximize_when_shown)
        SetMaximized(true);
}

void WindowManager::SetFramed(bool framed)
{
    const Atom hint = m_connection.Intern("_MOTIF_WM_HINTS");
    const long hints[] = {2, 0, framed, 0, 0}; // only the third counts
    XChangeProperty(m_connection.display, m_connection.window, hint, hint, 32, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(hints), 5);
}

void WindowManager::SetMinimized(bool minimized)
{
    if (minimized)
        XIconifyWindow(m_connection.display, m_connection.window, DefaultScreen(m_connection.display));
    else
        XMapWindow(m_connection.display, m_connection.window);
}

bool WindowManager::Lists(Window window, Atom property, Atom wanted) const
{
    const Property atoms = read_property(m_connection, window, property);
    for (size_t i = 0; i + 4 <= atoms.bytes.size(); i += 4) {
        uint32_t atom;
        std::memcpy(&atom, &atoms.bytes[i], 4);
        if (atom == wanted)
            return true;
    }
    return false;
}

bool WindowManager::IsMaximized() const
{
    return Lists(m_connection.window, m_state, m_maximized_wide);
}

void WindowManager::BringToFront()
{
    XRaiseWindow(m_connection.display, m_connection.window);
    Ask(m_active, 2); // the user wants it, not the program
}

bool WindowManager::IsCloseRequest(const XEvent& event) const
{
    return event.type == ClientMessage && event.xclient.message_type == m_protocols &&
           Atom(event.xclient.data.l[0]) == m_delete_window;
}

bool WindowManager::AnswerPing(const XEvent& event) const
{
    if (event.type != ClientMessage || event.xclient.message_type != m_protocols ||
        Atom(event.xclient.data.l[0]) != m_ping)
        return false;
    XEvent answer = event;
    answer.xclient.window = m_connection.root;
    XSendEvent(m_connection.display, m_connection.root, 0, SubstructureRedirectMask | SubstructureNotifyMask, &answer);
    return true;
}

RECT work_area(const Connection& connection)
{
    const int screen = DefaultScreen(connection.display);
    const Property area = read_property(connection, connection.root, connection.Intern("_NET_WORKAREA"));
    if (area.bytes.size() < 16)
        return {0, 0, DisplayWidth(connection.display, screen), DisplayHeight(connection.display, screen)};
    int32_t values[4];
    std::memcpy(values, area.bytes.data(), sizeof values);
    return {values[0], values[1], values[0] + values[2], values[1] + values[3]};
}

std::vector<MonitorInfo> monitors_under(const Connection& connection, const RECT& window, MonitorProfiles& profiles)
{
    int left = 0, top = 0, count = 0;
    Window child;
    XTranslateCoordinates(connection.display, connection.window, connection.root, 0, 0, &left, &top, &child);
    XRRMonitorInfo* const all = XRRGetMonitors(connection.display, connection.root, True, &count);
    std::vector<MonitorInfo> shown;
    for (int i = 0; i < count; ++i) {
        const XRRMonitorInfo& monitor = all[i];
        const RECT part{std::max(monitor.x - left, window.left), std::max(monitor.y - top, window.top),
                        std::min(monitor.x + monitor.width - left, window.right),
                        std::min(monitor.y + monitor.height - top, window.bottom)};
        if (part.left < part.right && part.top < part.bottom)
            shown.push_back({part, part, monitor.primary != 0, profiles.Path(i)});
    }
    XRRFreeMonitors(all);
    std::ranges::stable_partition(shown, &MonitorInfo::primary);
    if (shown.empty())
        shown.push_back({window, window, true, {}});
    shown.front().primary = true;
    return shown;
}

SIZE largest_monitor(const Connection& connection)
{
    int count = 0;
    XRRMonitorInfo* const all = XRRGetMonitors(connection.display, connection.root, True, &count);
    SIZE largest{};
    for (int i = 0; i < count; ++i)
        if (int64_t(all[i].width) * all[i].height > int64_t(largest.cx) * largest.cy)
            largest = {all[i].width, all[i].height};
    if (all)
        XRRFreeMonitors(all);
    const Screen* const screen = DefaultScreenOfDisplay(connection.display);
    return largest.cx > 0 ? largest : SIZE{screen->width, screen->height};
}

// What the user has set for all programs.
double pixels_per_inch(const Connection& connection)
{
    const char* text = XGetDefault(connection.display, "Xft", "dpi");
    const double value = text ? std::strtod(text, nullptr) : 0;
    if (value >= 48 && value <= 600)
        return value;
    // Nobody has said it, and what the server tells of millimetres is made up: so many rows mean a dense display.
    constexpr int rows_of_dense_displays = 2000;
    const Screen* const screen = DefaultScreenOfDisplay(connection.display);
    return std::min(screen->width, screen->height) >= rows_of_dense_displays ? 192 : 96;
}
} // namespace x11
