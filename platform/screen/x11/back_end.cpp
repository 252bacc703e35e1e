#include "platform/screen/back_end.h"

#include "platform/drawing/interface_scale.h"
#include "platform/drawing/theme.h"
#include "platform/screen/clock.h"
#include "platform/screen/x11/cursors.h"
#include "platform/screen/x11/file_drops.h"
#include "platform/screen/x11/frame.h"
#include "platform/screen/x11/keys.h"
#include "platform/screen/x11/monitor_profiles.h"
#include "platform/screen/x11/pens.h"
#include "platform/screen/x11/selections.h"
#include "platform/screen/x11/splash.h"
#include "platform/screen/x11/window_manager.h"
#include "platform/windows/input.h"

#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

// One resizable X11 window that holds the whole desktop.

using Kind = ScreenInput::Kind;

namespace x11
{
namespace
{
constexpr int wheel_step = 120;
constexpr uint32_t same_clock = 10'000; // milliseconds that a server's clock may differ and still be ours

constexpr std::pair<int, unsigned> modifiers[] = {
    {VK_SHIFT, ShiftMask}, {VK_CONTROL, ControlMask}, {VK_MENU, Mod1Mask}};

void (*display_lost)() = nullptr;

int report_error(Display* display, XErrorEvent* error)
{
    char text[256];
    XGetErrorText(display, error->error_code, text, sizeof text);
    std::fprintf(stderr, "X11: %s (request %d.%d)\n", text, error->request_code, error->minor_code);
    return 0;
}

int end_without_display(Display*)
{
    std::fputs("The connection to the display is lost.\n", stderr);
    give_screen_up();
    if (display_lost)
        display_lost();
    std::_Exit(EXIT_FAILURE);
}

int button_key(int button)
{
    switch (button) {
    case 1:
        return VK_LBUTTON;
    case 2:
        return VK_MBUTTON;
    case 3:
        return VK_RBUTTON;
    default:
        return 0;
    }
}

bool shift_is_held(const Connection& connection)
{
    Window root = 0, child = 0;
    int place[4] = {};
    unsigned int held = 0;
    XQueryPointer(connection.display, connection.root, &root, &child, &place[0], &place[1], &place[2], &place[3],
                  &held);
    return held & ShiftMask;
}

// Of 24 bits, or with room for alpha where the screen itself has more or fewer colours; false: there is none.
bool choose_visual(Connection& connection)
{
    for (const int depth : {24, 32}) {
        XVisualInfo info;
        if (XMatchVisualInfo(connection.display, DefaultScreen(connection.display), depth, TrueColor, &info) &&
            info.red_mask == 0xFF0000) {
            connection.visual = info.visual;
            connection.depth = depth;
            return true;
        }
    }
    return false;
}

Connection connect()
{
    Connection connection;
    connection.display = XOpenDisplay(nullptr);
    if (!connection.display)
        return connection;
    connection.root = DefaultRootWindow(connection.display);
    if (!choose_visual(connection)) {
        std::fputs("The display has no 24-bit colours.\n", stderr);
        XCloseDisplay(connection.display);
        connection.display = nullptr;
        return connection;
    }

    const RECT area = work_area(connection);
    XSetWindowAttributes attributes{};
    attributes.colormap = XCreateColormap(connection.display, connection.root, connection.visual, AllocNone);
    attributes.bit_gravity = NorthWestGravity;
    attributes.event_mask = KeyPressMask | KeyReleaseMask | LeaveWindowMask | FocusChangeMask | ExposureMask |
                            StructureNotifyMask | PropertyChangeMask;
    connection.window =
        XCreateWindow(connection.display, connection.root, area.left, area.top, unsigned(area.right - area.left),
                      unsigned(area.bottom - area.top), 0, connection.depth, InputOutput, connection.visual,
                      CWBorderPixel | CWColormap | CWBitGravity | CWEventMask, &attributes);
    return connection;
}

class BackEnd : public ScreenBackEnd
{
public:
    explicit BackEnd(Connection opened)
        : m_connection(opened),
          m_frame(m_connection),
          m_manager(m_connection),
          m_profiles(m_connection),
          m_keyboard(m_connection),
          m_pens(m_connection),
          m_clipboard(m_connection),
          m_drops(m_connection),
          m_wake_up(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
    {
        XWindowAttributes attributes;
        XGetWindowAttributes(m_connection.display, m_connection.window, &attributes);
        m_size = {attributes.width, attributes.height};
        m_frame.Resize(m_size.cx, m_size.cy);
        SelectPointerEvents();
        int first_error;
        if (XRRQueryExtension(m_connection.display, &m_first_monitor_event, &first_error))
            XRRSelectInput(m_connection.display, m_connection.root, RRScreenChangeNotifyMask);
    }

    void FetchInput() override
    {
        while (XPending(m_connection.display)) {
            XEvent event;
            XNextEvent(m_connection.display, &event);
            if (!m_keyboard.GiveToMethod(event))
                Take(event);
        }
    }

    void Wait(int milliseconds) override
    {
        if (XPending(m_connection.display))
            return;
        pollfd sources[] = {{ConnectionNumber(m_connection.display), POLLIN, 0}, {m_wake_up, POLLIN, 0}};
        poll(sources, 2, milliseconds);
        uint64_t count;
        [[maybe_unused]] const ssize_t emptied = read(m_wake_up, &count, sizeof count);
    }

    void WakeUp() override
    {
        const uint64_t one = 1;
        [[maybe_unused]] const ssize_t written = write(m_wake_up, &one, sizeof one);
    }

    SIZE Size() override { return m_size; }
    SIZE DisplaySize() override
    {
        const RECT area = work_area(m_connection);
        return {area.right - area.left, area.bottom - area.top};
    }
    Surface Frame() override
    {
        m_frame.Resize(m_size.cx, m_size.cy); // there may have been no memory for it
        return m_frame.Pixels();
    }
    void Present(std::span<const RECT> parts) override { m_frame.Show(parts); }

    std::vector<MonitorInfo> Monitors() override
    {
        if (m_monitors.empty())
            m_monitors = monitors_under(m_connection, {0, 0, m_size.cx, m_size.cy}, m_profiles);
        return m_monitors;
    }

    double PixelsPerInch() override { return pixels_per_inch(m_connection); }
    bool ShiftIsHeld() override
    {
        // Wayland tells only a window with the keyboard, and so far there is no other.
        constexpr int tries = 30, pause = 10; // milliseconds
        for (int left = m_splash && std::getenv("WAYLAND_DISPLAY") ? tries : 0; left > 0; --left) {
            if (shift_is_held(m_connection))
                return true;
            m_splash->TakeKeyboard();
            Pause(pause);
        }
        return shift_is_held(m_connection);
    }

    void SetCursor(const NativeCursor* shape) override
    {
        const Cursor cursor = make_cursor(m_connection, shape);
        XDefineCursor(m_connection.display, m_connection.window, cursor);
        XFreeCursor(m_connection.display, cursor); // the window still holds it
        XFlush(m_connection.display);
    }

    void ExpectText(bool expected) override
    {
        if (!expected && m_keyboard.MethodHasKey())
            return; // it gives the key back first
        m_text_is_expected = expected;
        m_keyboard.SetFocus(m_has_focus && expected);
    }

    void SetTitle(const std::wstring& title) override { m_manager.SetTitle(title); }
    void SetIcon(const Surface& icon) override { m_manager.SetIcon(icon); }
    void SetProgress(int percent) override { m_manager.SetProgress(percent); }
    void ShowSplash(const Surface* picture) override
    {
        if (!picture)
            m_splash.reset();
        else if (!m_splash)
            m_splash.emplace(m_connection, picture->width, picture->height);
        if (picture)
            m_splash->Show(*picture);
    }
    void SetMinimumSize(int32_t width, int32_t height) override { m_manager.SetMinimumSize(width, height); }
    RECT PlaceOnMonitors() override { return m_manager.Place(); }
    bool SetPlaceOnMonitors(const RECT& place) override { return m_manager.SetPlace(place); }
    void SetMaximized(bool maximized) override { m_manager.SetMaximized(maximized); }
    void SetFramed(bool framed) override { m_manager.SetFramed(framed); }
    void SetMinimized(bool minimized) override { m_manager.SetMinimized(minimized); }
    bool IsMaximized() override { return m_manager.IsMaximized(); }
    void BringToFront() override { m_manager.BringToFront(); }
    void Beep() override { XBell(m_connection.display, 0); }

    void SetSize(int32_t width, int32_t height) override
    {
        XResizeWindow(m_connection.display, m_connection.window, unsigned(width), unsigned(height));
    }

    void ShowDesktop(bool show) override
    {
        if (!show) {
            XUnmapWindow(m_connection.display, m_connection.window);
            XFlush(m_connection.display);
            return;
        }
        m_manager.BeforeShowing();
        XMapWindow(m_connection.display, m_connection.window);
        XFlush(m_connection.display);
        // The window manager decides on the size, and some take their time. What follows is laid out for it.
        constexpr int most = 500, least = 30; // times
        int unseen = 0;
        for (; !m_is_shown && unseen < most && !(unseen >= least && m_manager.IsOnAnotherDesktop()); ++unseen)
            FetchInputSoon();
        // Some never maximize a window, though they say that they can: they get a few times as long as for showing it.
        for (int left = least + 4 * unseen; m_is_shown && left > 0 && !m_manager.HasItsSize(m_size); --left)
            FetchInputSoon();
    }

    ClipboardContents ReadClipboard(bool text, bool picture) override { return m_clipboard.Read(text, picture); }
    void OfferClipboard(ClipboardContents contents) override { m_clipboard.Offer(std::move(contents)); }
    void HandClipboardOver() override { m_clipboard.HandOver(); }
    bool ClipboardIsWanted() override { return m_clipboard.IsWanted(); }
    uint32_t ClipboardChanges() override
    {
        FetchInput();
        return m_clipboard.Changes();
    }

private:
    void FetchInputSoon()
    {
        Pause(10); // milliseconds
        FetchInput();
    }

    void SelectPointerEvents()
    {
        if (!m_pens.Available())
            return;
        unsigned char pointer[XIMaskLen(XI_LASTEVENT)]{}, devices[XIMaskLen(XI_LASTEVENT)]{};
        for (const int type : {XI_Motion, XI_ButtonPress, XI_ButtonRelease, XI_TouchBegin, XI_TouchUpdate, XI_TouchEnd})
            XISetMask(pointer, type);
        XISetMask(devices, XI_HierarchyChanged);
        XISetMask(devices, XI_DeviceChanged);
        XISetMask(devices, XI_PropertyEvent);
        XIEventMask masks[] = {{XIAllMasterDevices, sizeof pointer, pointer}, {XIAllDevices, sizeof devices, devices}};
        XISelectEvents(m_connection.display, m_connection.window, masks, 2);
    }

    // The server's time by our clock. Most servers count by the same one.
    uint32_t LocalTime(Time time)
    {
        const uint32_t now = uint32_t(clock_milliseconds());
        if (!m_clocks_compared) {
            m_clocks_compared = true;
            const uint32_t ahead = now - uint32_t(time);
            m_time_difference = ahead < same_clock ? 0 : ahead;
        }
        return uint32_t(time) + m_time_difference;
    }

    void Post(Kind kind, Time time, int key = 0, int amount = 0, std::wstring text = {}, CommandKey command_key = {})
    {
        ScreenInput input;
        input.kind = kind;
        input.time = time ? LocalTime(time) : uint32_t(clock_milliseconds());
        input.place = m_pointer;
        input.key = key;
        input.amount = amount;
        input.text = std::move(text);
        input.command_key = command_key;
        post_screen_input(std::move(input));
    }

    void Take(const XEvent& event)
    {
        std::optional<ScreenInput> dropped;
        if (m_frame.TakeEvent(event) || m_clipboard.TakeEvent(event) || m_manager.AnswerPing(event))
            return;
        if (m_drops.TakeEvent(event, &dropped)) {
            if (dropped)
                post_screen_input(std::move(*dropped));
            return;
        }
        if (auto sample = m_pens.Proximity(event)) {
            sample->time = LocalTime(sample->time);
            post_pen_sample(*sample);
            return;
        }
        if (const std::optional<unsigned> counting = m_keyboard.ChangedModifiers(event))
            LetModifiersGo(*counting);
        else if (m_manager.IsCloseRequest(event))
            Post(Kind::Close, 0);
        else
            TakePlain(event);
    }

    void TakePlain(const XEvent& event)
    {
        switch (event.type) {
        case GenericEvent:
            TakePointer(event);
            break;
        case KeyPress:
        case KeyRelease:
            TakeKey(event.xkey);
            break;
        case FocusIn:
        case FocusOut:
            if (event.xfocus.mode != NotifyGrab && event.xfocus.mode != NotifyUngrab &&
                event.xfocus.detail != NotifyPointer) {
                m_has_focus = event.type == FocusIn;
                m_layout_key = 0;
                if (m_has_focus)
                    LetModifiersGo(0); // held while the pointer came; they count again from the next event on
                m_keyboard.SetFocus(m_has_focus && m_text_is_expected);
                Post(Kind::Activate, 0, 0, event.type == FocusIn);
            } else if (event.type == FocusIn && event.xfocus.mode == NotifyUngrab) {
                LetKeysGo();
            }
            m_keys_were_taken = false;
            break;
        case LeaveNotify:
            TakeLeaving(event.xcrossing);
            break;
        case MapNotify:
            m_is_shown = true;
            m_manager.AfterShowing();
            break;
        case ConfigureNotify:
            TakeSize({event.xconfigure.width, event.xconfigure.height});
            LookAtMonitors(); // the window may lie elsewhere
            break;
        case PropertyNotify:
            if (m_profiles.HaveChanged(event))
                LookAtMonitors();
            break;
        case Expose: {
            const XExposeEvent& part = event.xexpose;
            redraw_screen({part.x, part.y, part.x + part.width, part.y + part.height});
            break;
        }
        case ClientMessage: // other programs give orders by their names
            Post(Kind::Order, 0, 0, 0, m_connection.NameOf(event.xclient.message_type));
            break;
        case MappingNotify: {
            XEvent mapping = event;
            m_keyboard.TakeMapping(mapping.xmapping);
            break;
        }
        default:
            if (event.type == m_first_monitor_event + RRScreenChangeNotify)
                LookAtMonitors();
            break;
        }
    }

    // Whatever was below the pointer hears that it isn't any more. A drag goes on outside.
    void TakeLeaving(const XCrossingEvent& event)
    {
        constexpr unsigned buttons = Button1Mask | Button2Mask | Button3Mask;
        if (event.mode == NotifyGrab || (event.mode == NotifyNormal && event.state & buttons))
            return;
        m_pointer = {-1, -1};
        Post(Kind::MouseMove, event.time);
    }

    void TakeSize(SIZE now)
    {
        if (now.cx == m_size.cx && now.cy == m_size.cy)
            return;
        m_size = now;
        m_frame.Resize(m_size.cx, m_size.cy);
        redraw_screen({0, 0, m_size.cx, m_size.cy});
        Post(Kind::Resize, 0);
    }

    // Whoever draws for a monitor must know when another one shows the window, or when its colours change.
    void LookAtMonitors()
    {
        const std::vector<MonitorInfo> before = std::exchange(m_monitors, {});
        const std::vector<MonitorInfo> now = Monitors();
        const bool one_as_before =
            before.size() == 1 && now.size() == 1 && before.front().profile_path == now.front().profile_path;
        if (!before.empty() && !one_as_before)
            Post(Kind::Resize, 0);
    }

    void TakeKey(const XKeyEvent& event)
    {
        const int key = m_keyboard.Code(event);
        if (key == 0)
            return;
        // Who has just switched the layout in a text types on, though the last key of the switch may still be down.
        if (m_text_is_expected && m_newest_key == m_layout_key && !(event.state & (ShiftMask | ControlMask | Mod1Mask)))
            m_layout_key = 0;
        if (event.keycode != 0)
            FollowModifiers(event.state, event.time, key);
        if (event.type == KeyRelease) {
            if (key == m_layout_key)
                m_layout_key = 0;
            Post(Kind::KeyUp, event.time, key);
            return;
        }
        if (m_keyboard.SwitchesLayout(event))
            m_layout_key = key;
        // Ctrl right after a selection with Shift is for a command, also where the two switch the layout. Without one,
        // Shift itself is newer.
        const bool selects = m_newest_key == VK_LBUTTON || (m_newest_key >= VK_PAGEUP && m_newest_key <= VK_DOWN);
        if (key != VK_CONTROL || !selects)
            m_newest_key = key;
        XKeyEvent typed = event; // the server leaves out what has switched the layout
        if (screen_keys()[VK_CONTROL] & 0x80)
            typed.state |= ControlMask;
        if (typed.state & (ControlMask | Mod1Mask) && screen_keys()[VK_SHIFT] & 0x80)
            typed.state |= ShiftMask;
        Post(Kind::KeyDown, event.time, key, 0, m_keyboard.Text(typed), m_keyboard.ForCommands(typed));
    }

    // What counts is not always pressed: some people hold no two keys at once, and press them one after the other. And
    // not every release is told.
    void FollowModifiers(unsigned state, Time time, int but = 0)
    {
        for (const auto& [key, mask] : modifiers)
            if (const bool held = state & mask; key != but && key != m_layout_key &&
                                                held != bool(screen_keys()[key] & 0x80) &&
                                                !(held && m_keyboard.IsLeftBehind(key, mask, m_keys_were_taken)))
                Post(held ? Kind::KeyDown : Kind::KeyUp, time, key);
    }

    // Some shortcuts of the desktop take the keys from a window that keeps the focus, and it hears of no release.
    void LetModifiersGo(unsigned counting)
    {
        if (m_layout_key && !m_keyboard.Held().contains(m_layout_key))
            Post(Kind::KeyUp, 0, std::exchange(m_layout_key, 0));
        for (const auto& [key, mask] : modifiers)
            if (key != m_layout_key && !(counting & mask) && screen_keys()[key] & 0x80) {
                m_keys_were_taken = m_has_focus; // only a window that has them can lose them
                Post(Kind::KeyUp, 0, key);
            }
    }

    // A shortcut of the window manager, or a menu of another program, heard of releases in our place.
    void LetKeysGo()
    {
        const std::set<int> held = m_keyboard.Held();
        for (int key = VK_MBUTTON + 1; key < 256; ++key)
            if (screen_keys()[key] & 0x80 && !held.contains(key))
                Post(Kind::KeyUp, 0, key);
    }

    void TakePointer(const XEvent& event)
    {
        XGenericEventCookie cookie = event.xcookie;
        if (cookie.extension != m_pens.Opcode() || !XGetEventData(m_connection.display, &cookie))
            return;
        if (cookie.evtype == XI_HierarchyChanged)
            m_pens.ForgetRemoved(*static_cast<const XIHierarchyEvent*>(cookie.data));
        const bool changed = cookie.evtype == XI_DeviceChanged && // not when a hand goes from one device to another
                             static_cast<const XIDeviceChangedEvent*>(cookie.data)->reason == XIDeviceChange;
        if (cookie.evtype == XI_HierarchyChanged || changed)
            m_pens.Forget();
        else if (cookie.evtype == XI_PropertyEvent)
            TakeProperty(*static_cast<const XIPropertyEvent*>(cookie.data));
        else if ((cookie.evtype >= XI_ButtonPress && cookie.evtype <= XI_Motion) || // not what others ask for, between
                 (cookie.evtype >= XI_TouchBegin && cookie.evtype <= XI_TouchEnd))
            TakeDevice(*static_cast<const XIDeviceEvent*>(cookie.data));
        XFreeEventData(m_connection.display, &cookie);
    }

    void TakeProperty(const XIPropertyEvent& event)
    {
        if (event.what != XIPropertyDeleted) // with the device
            m_pens.SeePen(event.deviceid);
    }

    void TakeDevice(const XIDeviceEvent& event)
    {
        FollowModifiers(unsigned(event.mods.effective), event.time);
        if (event.evtype >= XI_TouchBegin && event.evtype <= XI_TouchEnd) {
            TakeFinger(event);
            return;
        }
        const bool press = event.evtype == XI_ButtonPress;
        const bool wheel = (press || event.evtype == XI_ButtonRelease) && event.detail >= 4 && event.detail <= 7;
        if (wheel) {
            m_pointer = {int32_t(std::floor(event.event_x)), int32_t(std::floor(event.event_y))};
            if (press && event.detail <= 5)
                Post(Kind::Wheel, event.time, 0, event.detail == 4 ? wheel_step : -wheel_step);
            return;
        }
        std::optional<PenSample> sample = m_pens.Sample(event);
        if (!sample)
            return;
        m_pointer = {int32_t(std::floor(sample->x)), int32_t(std::floor(sample->y))};
        sample->time = LocalTime(event.time);
        post_pen_sample(*sample);
        if (event.evtype == XI_Motion)
            Post(Kind::MouseMove, event.time);
        else if (const int key = button_key(event.detail)) {
            if (press)
                m_newest_key = key;
            Post(press ? Kind::ButtonDown : Kind::ButtonUp, event.time, key);
        }
    }

    void TakeFinger(const XIDeviceEvent& event)
    {
        using Phase = FingerChange::Phase;
        std::optional<PenSample> sample = m_pens.Sample(event);
        if (!sample)
            return;
        sample->time = LocalTime(event.time);
        const Phase phase = event.evtype == XI_TouchBegin ? Phase::Down
                            : event.evtype == XI_TouchEnd ? Phase::Up
                                                          : Phase::Move;
        post_finger({phase, event.detail, *sample});
        m_pointer = screen_pointer();
    }

    const Connection m_connection;
    class Frame m_frame;
    WindowManager m_manager;
    std::optional<Splash> m_splash;
    MonitorProfiles m_profiles;
    std::vector<MonitorInfo> m_monitors; // under the window; empty: not asked yet
    Keyboard m_keyboard;
    bool m_has_focus = false, m_text_is_expected = false;
    bool m_keys_were_taken = false; // without a word about the focus
    int m_layout_key = 0;           // a modifier that switches the layout, while it is down
    int m_newest_key = 0;           // or button that was pressed
    Pens m_pens;
    Clipboard m_clipboard;
    FileDrops m_drops;
    int m_wake_up;
    int m_first_monitor_event = 0;
    bool m_is_shown = false;
    SIZE m_size{};
    POINT m_pointer{};
    bool m_clocks_compared = false;
    uint32_t m_time_difference = 0;
};
} // namespace
} // namespace x11

bool open_display()
{
    static std::unique_ptr<x11::BackEnd> back_end;
    if (back_end || screen_is_chosen())
        return true;
    XInitThreads();
    setlocale(LC_CTYPE, ""); // dead keys and input methods go by it; numbers in files keep their point
    const x11::Connection connection = x11::connect();
    if (!connection.display)
        return false;
    XSetErrorHandler(x11::report_error);
    XSetIOErrorHandler(x11::end_without_display);
    back_end = std::make_unique<x11::BackEnd>(connection);
    const SIZE monitor = x11::largest_monitor(connection);
    theme::set_scale(theme::fitting_scale(back_end->PixelsPerInch(), monitor.cx, monitor.cy));
    use_screen_back_end(back_end.get());
    return true;
}

void when_display_is_lost(void (*save)())
{
    x11::display_lost = save;
}
