#include "platform/screen/back_end.h"
#include "platform/screen/screen.h"
#include "platform/windows/input.h"
#include "tests/virtual_display.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/Xrandr.h>
#include <dlfcn.h>

#include <array>
#include <chrono>
#include <functional>
#include <optional>
#include <thread>

using namespace std::chrono_literals;
using Kind = ScreenInput::Kind;

// The program's window on a display, where other programs are, too.

namespace
{
struct InputMethod {
    bool takes_keys = false, has_focus = true; // a new one takes it
    std::optional<XEvent> taken;
} method;

template <class Function>
Function* from_xlib(Function&, const char* name)
{
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}
} // namespace

// In place of those of Xlib.
Bool XFilterEvent(XEvent* event, Window window)
{
    if (!method.takes_keys || event->type != KeyRelease)
        return from_xlib(XFilterEvent, "XFilterEvent")(event, window);
    method.taken = *event;
    return True;
}

void XSetICFocus(XIC context)
{
    method.has_focus = true;
    from_xlib(XSetICFocus, "XSetICFocus")(context);
}

void XUnsetICFocus(XIC context)
{
    method.has_focus = false;
    from_xlib(XUnsetICFocus, "XUnsetICFocus")(context);
}

namespace
{
struct Desktop : testing::Test {
    VirtualDisplay display;
    Display* elsewhere = nullptr; // the connection of another program

    // The connection to a display ends with the program, so that each test is a program of its own.
    void InProgram(const std::function<void()>& test)
    {
        const auto run = [&] {
            elsewhere = XOpenDisplay(nullptr);
            open_display();
            screen_back_end().SetSize(800, 600);
            test();
            std::fflush(stdout);
            _exit(HasFailure());
        };
        EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
    }

    static bool Until(const std::function<bool()>& done)
    {
        const auto end = std::chrono::steady_clock::now() + 20s;
        while (!done() && std::chrono::steady_clock::now() < end) {
            screen_back_end().FetchInput();
            std::this_thread::sleep_for(1ms);
        }
        return done();
    }

    static void Xdotool(std::vector<std::string> words)
    {
        words.insert(words.begin(), "xdotool");
        waitpid(start(words), nullptr, 0);
    }

    static bool IsHeld(int key) { return screen_keys()[key] & 0x80; }

    void SayThatWindowsCanBeMaximized() const
    {
        const Atom full = XInternAtom(elsewhere, "_NET_WM_STATE_MAXIMIZED_HORZ", False);
        XChangeProperty(elsewhere, DefaultRootWindow(elsewhere), XInternAtom(elsewhere, "_NET_SUPPORTED", False),
                        XA_ATOM, 32, PropModeReplace, reinterpret_cast<const uint8_t*>(&full), 1);
    }

    void SetDesktop(Window window, const char* property, long desktop) const
    {
        XChangeProperty(elsewhere, window, XInternAtom(elsewhere, property, False), XA_CARDINAL, 32, PropModeReplace,
                        reinterpret_cast<const uint8_t*>(&desktop), 1);
        XSync(elsewhere, False);
    }

    // The only one that is shown.
    Window ProgramsWindow() const
    {
        Window root = 0, parent = 0, *all = nullptr, found = 0;
        unsigned count = 0;
        XQueryTree(elsewhere, DefaultRootWindow(elsewhere), &root, &parent, &all, &count);
        for (unsigned i = 0; i < count; ++i) {
            XWindowAttributes window;
            if (XGetWindowAttributes(elsewhere, all[i], &window) && window.map_state == IsViewable)
                found = all[i];
        }
        XFree(all);
        return found;
    }

    void Show() const
    {
        screen_back_end().ShowDesktop(true);
        EXPECT_TRUE(Until([this] { return ProgramsWindow(); }));
    }

    void ShowWithKeyboard() const
    {
        Show();
        XSetInputFocus(elsewhere, ProgramsWindow(), RevertToPointerRoot, CurrentTime);
        XSync(elsewhere, False);
    }
};
} // namespace

TEST_F(Desktop, ADragThatLeavesTheWindowGoesOn)
{
    InProgram([this] {
        Show();
        // As some window managers do. What others ask for comes here, too, while a button is down.
        unsigned char crossing[XIMaskLen(XI_LASTEVENT)]{};
        XISetMask(crossing, XI_Enter);
        XISetMask(crossing, XI_Leave);
        XIEventMask mask{XIAllMasterDevices, sizeof crossing, crossing};
        XISelectEvents(elsewhere, ProgramsWindow(), &mask, 1);
        const Window other = XCreateSimpleWindow(elsewhere, DefaultRootWindow(elsewhere), 800, 0, 800, 600, 0, 0, 0);
        XMapWindow(elsewhere, other);
        XSync(elsewhere, False);

        Xdotool({"mousemove", "400", "300", "mousedown", "1", "mousemove", "1200", "300", "mousemove", "500", "300",
                 "mouseup", "1"});
        std::vector<Kind> buttons;
        EXPECT_TRUE(Until([&] {
            auto& waiting = waiting_screen_input();
            for (; !waiting.empty(); waiting.pop_front())
                if (waiting.front().kind == Kind::ButtonDown || waiting.front().kind == Kind::ButtonUp)
                    buttons.push_back(waiting.front().kind);
            return !buttons.empty() && buttons.back() == Kind::ButtonUp && !IsHeld(VK_LBUTTON);
        }));
        EXPECT_THAT(buttons, testing::ElementsAre(Kind::ButtonDown, Kind::ButtonUp));

        const auto is_inside = [] { return screen_pointer().x >= 0 && screen_pointer().x < 800; };
        EXPECT_TRUE(is_inside());
        Xdotool({"mousemove", "1200", "300"});
        EXPECT_TRUE(Until([&] { return !is_inside(); })) << "nothing is below the pointer any more";
    });
}

// People who hold no two keys at once press them one after the other.
TEST_F(Desktop, ModifiersCountThatNobodyHolds)
{
    InProgram([this] {
        Show();
        for (const auto& [key, modifier] :
             {std::pair{VK_SHIFT, ShiftMask}, {VK_CONTROL, ControlMask}, {VK_MENU, Mod1Mask}})
            for (const bool counts : {true, false}) {
                XkbLatchModifiers(elsewhere, XkbUseCoreKbd, modifier, counts ? modifier : 0);
                XSync(elsewhere, False);
                Xdotool({"mousemove", counts ? "300" : "400", "300"});
                EXPECT_TRUE(Until([&] { return IsHeld(key) == counts; })) << key;
            }
    });
}

// The server takes the second key as the switch, and counts it no longer.
TEST_F(Desktop, ModifiersCountThatSwitchTheLayout)
{
    InProgram([this] {
        ShowWithKeyboard();
        for (const auto& [layouts, apostrophe] : {std::pair{"us,ru", "apostrophe"}, {"ru,us", "Cyrillic_e"}}) {
            waitpid(start({"setxkbmap", "-option", "grp:ctrl_shift_toggle", layouts}), nullptr, 0);
            for (const auto& [first, second] : {std::pair{"Control_L", "Shift_L"}, {"Shift_L", "Control_L"}}) {
                Xdotool({"keydown", first, "keydown", second, "keydown", apostrophe});
                EXPECT_TRUE(Until([] { return IsHeld(VK_OEM_QUOTE); }));
                EXPECT_TRUE(IsHeld(VK_CONTROL) && IsHeld(VK_SHIFT)) << layouts << second;
                EXPECT_EQ(waiting_screen_input().back().text, L"\"") << layouts << second;
                Xdotool({"keyup", apostrophe, "keyup", first, "keyup", second});
                EXPECT_TRUE(Until([] { return !IsHeld(VK_CONTROL) && !IsHeld(VK_SHIFT); }));
            }
        }
    });
}

TEST_F(Desktop, WhoSwitchesTheLayoutInATextTypesOn)
{
    InProgram([this] {
        waitpid(start({"setxkbmap", "-option", "grp:ctrl_shift_toggle", "us,ru"}), nullptr, 0);
        ShowWithKeyboard();
        struct Case {
            bool in_text;
            const char* with_both; // is pressed before one is let go
            bool counts_alone;
        };
        for (const auto& [in_text, with_both, counts_alone] :
             {Case{true, nullptr, false}, {true, "Left", true}, {false, nullptr, true}})
            for (const auto& [first, second] : {std::pair{"Control_L", "Shift_L"}, {"Shift_L", "Control_L"}}) {
                screen_back_end().ExpectText(in_text);
                Xdotool({"keydown", first, "keydown", second});
                if (with_both)
                    Xdotool({"keydown", with_both, "keyup", with_both});
                Xdotool({"keyup", first, "keydown", "F5"});
                EXPECT_TRUE(Until([] { return IsHeld(VK_F5); }));
                EXPECT_EQ(IsHeld(VK_CONTROL) || IsHeld(VK_SHIFT), counts_alone) << in_text << second;
                Xdotool({"keyup", "F5", "keyup", second});
                EXPECT_TRUE(Until([] { return !IsHeld(VK_F5) && !IsHeld(VK_CONTROL) && !IsHeld(VK_SHIFT); }));
            }
    });
}

// Many hands press Ctrl before Shift is quite up. Alt switches the layout, to type the selected word anew.
TEST_F(Desktop, WhoSelectsWithShiftGoesOnWithACommand)
{
    InProgram([this] {
        for (const char* option : {"grp:ctrl_shift_toggle", "grp:alt_shift_toggle"}) // both
            waitpid(start({"setxkbmap", "-option", option, "us,ru"}), nullptr, 0);
        ShowWithKeyboard();
        screen_back_end().ExpectText(true);
        Xdotool({"mousemove", "400", "300"});
        for (const auto& [press, release, what] :
             {std::array{"keydown", "keyup", "Left"}, {"mousedown", "mouseup", "1"}})
            for (const auto& [second, key] : {std::pair{"Control_L", VK_CONTROL}, {"Alt_L", VK_MENU}})
                for (const bool selects : {true, false}) {
                    if (selects)
                        Xdotool({"keydown", "Shift_L", press, what, release, what});
                    else
                        Xdotool({press, what, release, what, "keydown", "Shift_L"});
                    Xdotool({"keydown", second, "keyup", "Shift_L", "keydown", "F5"});
                    EXPECT_TRUE(Until([] { return IsHeld(VK_F5); }));
                    EXPECT_EQ(IsHeld(key), selects && key == VK_CONTROL) << what << second << selects;
                    Xdotool({"keyup", "F5", "keyup", second});
                    EXPECT_TRUE(Until([&] { return !IsHeld(VK_F5) && !IsHeld(key); }));
                }
    });
}

TEST_F(Desktop, ModifiersCountAlsoWhileAnotherWindowHasTheKeyboard)
{
    InProgram([this] {
        Show();
        const Window other = XCreateSimpleWindow(elsewhere, DefaultRootWindow(elsewhere), 800, 0, 100, 100, 0, 0, 0);
        XMapWindow(elsewhere, other);
        XSetInputFocus(elsewhere, other, RevertToPointerRoot, CurrentTime);
        XSync(elsewhere, False);
        for (const char* x : {"300", "400"}) {
            Xdotool({"keydown", "ctrl", "mousemove", x, "300"});
            EXPECT_TRUE(Until([] { return IsHeld(VK_CONTROL); })) << x;
            Xdotool({"keyup", "ctrl"});
            EXPECT_TRUE(Until([] { return !IsHeld(VK_CONTROL); }));
        }
    });
}

// Nobody tells the window what is pressed and let go meanwhile.
TEST_F(Desktop, AShortcutOfTheDesktopLeavesNoModifierBehind)
{
    InProgram([this] {
        ShowWithKeyboard();
        const auto point_to = [](int x) {
            Xdotool({"mousemove", std::to_string(x), "300"});
            EXPECT_TRUE(Until([x] { return screen_pointer().x == x; }));
        };
        Xdotool({"keydown", "ctrl"});
        EXPECT_TRUE(Until([] { return IsHeld(VK_CONTROL); }));

        XGrabKeyboard(elsewhere, DefaultRootWindow(elsewhere), False, GrabModeAsync, GrabModeAsync, CurrentTime);
        XSync(elsewhere, False);
        Xdotool({"keyup", "ctrl"});
        EXPECT_TRUE(Until([] { return !IsHeld(VK_CONTROL); }));
        Xdotool({"keydown", "ctrl"});
        point_to(300);
        EXPECT_FALSE(IsHeld(VK_CONTROL));

        XUngrabKeyboard(elsewhere, CurrentTime);
        XSync(elsewhere, False);
        point_to(400);
        EXPECT_TRUE(IsHeld(VK_CONTROL)) << "it still is";
        Xdotool({"keyup", "ctrl"});
        EXPECT_TRUE(Until([] { return !IsHeld(VK_CONTROL); }));
    });
}

// Xlib would take the first key of the next text for the one that came too late.
TEST_F(Desktop, InputMethodsKeepTheFocusUntilTheyHaveGivenKeysBack)
{
    InProgram([this] {
        EXPECT_FALSE(method.has_focus) << "keys are for commands";
        ShowWithKeyboard();
        ASSERT_TRUE(Until([] {
            screen_back_end().ExpectText(true);
            return method.has_focus;
        }));
        method.takes_keys = true;
        Xdotool({"key", "Return"});
        ASSERT_TRUE(Until([] { return method.taken.has_value(); }));
        screen_back_end().ExpectText(false);
        EXPECT_TRUE(method.has_focus);

        method.takes_keys = false;
        XPutBackEvent(method.taken->xkey.display, &*method.taken);
        screen_back_end().FetchInput();
        screen_back_end().ExpectText(false);
        EXPECT_FALSE(method.has_focus);
    });
}

TEST_F(Desktop, IsAskedForAFullWindowAgainOnceThatIsShown)
{
    InProgram([this] {
        XSelectInput(elsewhere, DefaultRootWindow(elsewhere), SubstructureNotifyMask);
        XSync(elsewhere, False);
        screen_back_end().SetMaximized(true);
        screen_back_end().ShowDesktop(true);
        bool shown = false, asked = false;
        EXPECT_TRUE(Until([&] {
            while (XPending(elsewhere)) {
                XEvent event;
                XNextEvent(elsewhere, &event);
                shown |= event.type == MapNotify;
                asked |= shown && event.type == ClientMessage;
            }
            return asked;
        }));
    });
}

// What is laid out before would be laid out for another size, and the window that was active before would be raised.
TEST_F(Desktop, WaitsForTheWindowManagerToShowAFullWindow)
{
    InProgram([this] {
        SayThatWindowsCanBeMaximized();
        XSelectInput(elsewhere, DefaultRootWindow(elsewhere), SubstructureRedirectMask);
        XSync(elsewhere, False);
        int smaller = 0; // to which it returns
        XSizeHints hints{};
        std::thread manager([&] {
            XEvent event;
            do {
                XNextEvent(elsewhere, &event);
                if (const XConfigureRequestEvent& wish = event.xconfigurerequest; event.type == ConfigureRequest) {
                    XResizeWindow(elsewhere, wish.window, unsigned(wish.width), unsigned(wish.height));
                    smaller = wish.width;
                }
            } while (event.type != MapRequest);
            long given = 0;
            XGetWMNormalHints(elsewhere, event.xmaprequest.window, &hints, &given);
            SetDesktop(event.xmaprequest.window, "_NET_WM_DESKTOP", 0); // some never tell which one is shown
            std::this_thread::sleep_for(400ms);
            XMapWindow(elsewhere, event.xmaprequest.window);
            XSync(elsewhere, False);
            std::this_thread::sleep_for(100ms);
            XResizeWindow(elsewhere, event.xmaprequest.window, VirtualDisplay::width, VirtualDisplay::height);
            XSync(elsewhere, False);
        });
        screen_back_end().SetMaximized(true);
        screen_back_end().ShowDesktop(true);
        EXPECT_EQ(screen_back_end().Size().cx, VirtualDisplay::width);
        manager.join();
        EXPECT_EQ(smaller, VirtualDisplay::width * 3 / 4);
        EXPECT_TRUE(hints.flags & PPosition) << "it may be put where its frame hangs over the edge";
    });
}

// Some say that they can, and never do.
TEST_F(Desktop, OpensSoonWhereNoWindowIsMaximized)
{
    InProgram([this] {
        SayThatWindowsCanBeMaximized();
        XSync(elsewhere, False);
        screen_back_end().SetMaximized(true);
        const auto start = std::chrono::steady_clock::now();
        screen_back_end().ShowDesktop(true);
        EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
    });
}

// The window manager may choose the smaller one.
TEST_F(Desktop, FitsEachMonitorOnceItIsNoLongerMaximized)
{
    InProgram([this] {
        SayThatWindowsCanBeMaximized();
        XRRMonitorInfo small{XInternAtom(elsewhere, "small", False), False, False, 0, 0, 0, 1000, 600, 0, 0, nullptr};
        XRRSetMonitor(elsewhere, DefaultRootWindow(elsewhere), &small);
        XSync(elsewhere, False);
        screen_back_end().SetMaximized(true);
        screen_back_end().ShowDesktop(true); // and nobody maximizes it
        EXPECT_EQ(screen_back_end().Size().cx, 750);
        EXPECT_EQ(screen_back_end().Size().cy, 450);
    });
}

// There it is shown only when somebody goes there.
TEST_F(Desktop, OpensSoonOnAnotherDesktop)
{
    InProgram([this] {
        const Window root = DefaultRootWindow(elsewhere);
        SetDesktop(root, "_NET_CURRENT_DESKTOP", 0);
        XSelectInput(elsewhere, root, SubstructureRedirectMask);
        XSync(elsewhere, False);
        std::thread manager([&] {
            XEvent event;
            do
                XNextEvent(elsewhere, &event);
            while (event.type != MapRequest);
            SetDesktop(event.xmaprequest.window, "_NET_WM_DESKTOP", 1);
            XSync(elsewhere, False);
        });
        const auto start = std::chrono::steady_clock::now();
        screen_back_end().ShowDesktop(true);
        EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
        manager.join();
    });
}

// It is maximized instead, so that its frame stays in sight.
TEST_F(Desktop, TakesNoPlaceThatWasAFullScreen)
{
    InProgram([] {
        EXPECT_FALSE(screen_back_end().SetPlaceOnMonitors({0, 0, VirtualDisplay::width, VirtualDisplay::height}));
        EXPECT_TRUE(screen_back_end().SetPlaceOnMonitors({0, 30, VirtualDisplay::width, VirtualDisplay::height}));
    });
}

// Window managers may refuse a program what they grant the user.
TEST_F(Desktop, ComesToTheFrontBecauseTheUserWantsIt)
{
    InProgram([this] {
        XSelectInput(elsewhere, DefaultRootWindow(elsewhere), SubstructureNotifyMask);
        XSync(elsewhere, False);
        screen_back_end().BringToFront();
        XEvent event;
        do
            XNextEvent(elsewhere, &event);
        while (event.type != ClientMessage);
        constexpr long user = 2;
        EXPECT_EQ(event.xclient.data.l[0], user);
    });
}

TEST_F(Desktop, HearsOfAMonitorThatChangesAlone)
{
    InProgram([this] {
        Show();
        EXPECT_TRUE(Until([] { return screen_monitors().front().bounds.right == 800; }));
        const Window root = DefaultRootWindow(elsewhere);
        XRRScreenResources* const screen = XRRGetScreenResources(elsewhere, root);
        XRRModeInfo low{};
        char name[] = "low";
        low.name = name;
        low.nameLength = 3;
        low.width = 640;
        low.height = 480;
        const RRMode mode = XRRCreateMode(elsewhere, root, &low);
        XRRAddOutputMode(elsewhere, screen->outputs[0], mode);
        XRRSetCrtcConfig(elsewhere, screen, screen->crtcs[0], CurrentTime, 0, 0, mode, RR_Rotate_0, screen->outputs, 1);
        EXPECT_TRUE(Until([] { return screen_monitors().front().bounds.right == 640; }));
    });
}

// Some desktops tell only the window with the keyboard what is held.
TEST_F(Desktop, TheSplashAsksForShift)
{
    setenv("WAYLAND_DISPLAY", "wayland-0", 1);
    InProgram([this] {
        uint32_t pixel = 0;
        show_splash({1, 1, 1, &pixel});
        EXPECT_FALSE(screen_back_end().ShiftIsHeld());
        Window focused = 0;
        int revert = 0;
        XGetInputFocus(elsewhere, &focused, &revert);
        EXPECT_EQ(focused, ProgramsWindow());
    });
    unsetenv("WAYLAND_DISPLAY");
}
