#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/windows/input.h"
#include "platform/windows/message_queue.h"
#include "platform/windows/modal.h"
#include "platform/windows/opening_click.h"
#include "platform/windows/services.h"
#include "platform/windows/touch.h"

#include <algorithm>
#include <map>

// From what the screen brings to what a window hears.

using Kind = ScreenInput::Kind;

namespace
{
constexpr const char* touch_property = "TakesFingers";

uint8_t message_keys[256]; // as of the newest message

bool key_is_down(int key)
{
    return message_keys[key] & 0x80;
}

uint32_t held_buttons()
{
    constexpr std::pair<int, uint32_t> flags[] = {{VK_LBUTTON, MK_LBUTTON},
                                                  {VK_RBUTTON, MK_RBUTTON},
                                                  {VK_MBUTTON, MK_MBUTTON},
                                                  {VK_SHIFT, MK_SHIFT},
                                                  {VK_CONTROL, MK_CONTROL}};
    uint32_t held = 0;
    for (const auto& [key, flag] : flags)
        if (key_is_down(key))
            held |= flag;
    return held;
}

bool any_button_held()
{
    return held_buttons() & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON);
}

MSG message_for(HWND window, UINT message, WPARAM w, LPARAM l, const ScreenInput& input)
{
    return {window, message, w, l, input.time, input.place};
}

LPARAM packed(POINT place)
{
    return LPARAM(pack_words(place.x, place.y));
}

MSG mouse_message(HWND window, UINT message, const ScreenInput& input, WPARAM w)
{
    POINT place = input.place;
    ScreenToClient(window, &place);
    return message_for(window, message, w, packed(place), input);
}

// The deepest visible window below a point that doesn't let it fall through.
NativeWindow* window_at(NativeWindow& window, POINT point, int* part)
{
    for (size_t i = 0; i < window.children.size(); ++i) {
        NativeWindow* child = window.children[i];
        const RECT place = screen_place(*child);
        if (!child->Visible() || !child->Enabled() || !contains(place, point))
            continue;
        if (child->shape && !child->shape->Contains({point.x - place.left, point.y - place.top}))
            continue;
        const POINT corner = client_corner(window);
        if (!contains(moved(window.client, corner.x - window.client.left, corner.y - window.client.top), point))
            break;
        if (NativeWindow* found = window_at(*child, point, part))
            return found;
    }
    *part = int(SendMessage(&window, WM_NCHITTEST, 0, packed(point)));
    return *part == HTTRANSPARENT ? nullptr : &window;
}

void tell_that_mouse_left(const NativeWindow* now)
{
    WindowSystem& system = window_system();
    if (!system.leave_watcher || system.leave_watcher == now)
        return;
    PostMessage(std::exchange(system.leave_watcher, nullptr), WM_MOUSELEAVE, 0, 0);
}

// The last press, to which another one may belong.
struct Press {
    uint32_t time = 0;
    POINT place{};
    int key = 0; // 0: none
    const NativeWindow *window = nullptr, *top_level = nullptr;
    bool was_second = false;   // of a double click
    bool ended_dialog = false; // its dialog has closed
    bool only_closes = false;  // see `press_only_closes`
    POINT opened_at{};         // where another window was pressed before
};
Press last_press;

uint32_t last_release = 0; // its time
bool newest_press_bounced = false;

bool bounces(const ScreenInput& press)
{
    constexpr uint32_t shortest_lift = 40, shortest_tap = 80; // milliseconds, of hands
    return latest_fetched_pen_sample().device == PenDevice::Pen &&
           (press.time - last_release <= shortest_lift ||
            (press.key == last_press.key && press.time - last_press.time <= shortest_tap));
}

bool is_near_last_press(POINT place)
{
    return std::abs(place.x - last_press.place.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
           std::abs(place.y - last_press.place.y) <= GetSystemMetrics(SM_CYDOUBLECLK);
}

bool belongs_to_last_press(const ScreenInput& input)
{
    return last_press.key == input.key && input.time - last_press.time <= GetDoubleClickTime() &&
           is_near_last_press(input.place);
}

// Whoever clicks twice on a line of an open list or menu presses again when it is gone.
bool is_stray(const ScreenInput& input)
{
    const HWND window = HWND(last_press.window);
    return window && belongs_to_last_press(input) && !(live_window(window) && IsWindowVisible(window));
}

// Tells whether it makes a double click with the one before.
bool remember_press(const ScreenInput& input, NativeWindow* window)
{
    const bool twice =
        belongs_to_last_press(input) && last_press.window == window && !last_press.was_second && !newest_press_bounced;
    const POINT opened_at = last_press.window == window ? last_press.opened_at : last_press.place;
    last_press = {input.time, input.place, input.key, window, window ? &top_level_of(*window) : nullptr, twice};
    last_press.opened_at = opened_at;
    return twice;
}

std::optional<MSG> move_message(const ScreenInput& input)
{
    if (any_button_held() && !is_near_last_press(input.place))
        last_press.key = 0; // a drag is no click
    if (HWND capture = GetCapture())
        return mouse_message(capture, WM_MOUSEMOVE, input, held_buttons());
    const WindowHit hit = hit_window(input.place);
    tell_that_mouse_left(hit.part == HTCLIENT ? hit.window : nullptr);
    if (!hit.window)
        return {};
    if (!any_button_held())
        SendMessage(hit.window, WM_SETCURSOR, WPARAM(hit.window), LPARAM(pack_words(hit.part, WM_MOUSEMOVE)));
    if (!live_window(hit.window))
        return {};
    if (hit.part != HTCLIENT)
        return message_for(hit.window, WM_NCMOUSEMOVE, WPARAM(hit.part), packed(input.place), input);
    return mouse_message(hit.window, WM_MOUSEMOVE, input, held_buttons());
}

struct ButtonMessages {
    int key;
    UINT down, up, double_click;
};

constexpr ButtonMessages buttons[] = {
    {VK_LBUTTON, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK},
    {VK_RBUTTON, WM_RBUTTONDOWN, WM_RBUTTONUP, WM_RBUTTONDBLCLK},
    {VK_MBUTTON, WM_MBUTTONDOWN, WM_MBUTTONUP, WM_MBUTTONDBLCLK},
};

const ButtonMessages* messages_of_button(int key)
{
    const auto found =
        std::find_if(std::begin(buttons), std::end(buttons), [key](const auto& row) { return row.key == key; });
    return found == std::end(buttons) ? nullptr : found;
}

bool is_active(NativeWindow& window)
{
    if (&top_level_of(window) != window_system().active)
        return false;
    NativeWindow* document = document_of(window);
    return !document || active_document(*document->parent) == document;
}

// False when the press is swallowed.
bool activate_by_press(const WindowHit& hit, UINT message)
{
    if (is_active(*hit.window))
        return true;
    NativeWindow& top = top_level_of(*hit.window);
    const LRESULT answer =
        SendMessage(hit.window, WM_MOUSEACTIVATE, WPARAM(&top), LPARAM(pack_words(hit.part, int(message))));
    const bool activate = answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT;
    if (activate && live_window(&top)) {
        activate_window(&top, WA_CLICKACTIVE);
        if (live_window(hit.window))
            if (NativeWindow* document = document_of(*hit.window))
                activate_document(*document);
    }
    return answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT;
}

std::optional<MSG> press_message(const ScreenInput& input)
{
    const ButtonMessages* button = messages_of_button(input.key);
    if (!button)
        return {};
    if (last_press.ended_dialog && belongs_to_last_press(input)) {
        last_press.time = input.time;
        return {};
    }
    if (HWND capture = GetCapture()) {
        remember_press(input, capture);
        return mouse_message(capture, button->down, input, held_buttons());
    }
    const WindowHit hit = hit_window(input.place);
    if (!hit.window) {
        remember_press(input, nullptr);
        if (is_modal_state())
            screen_back_end().Beep();
        return {};
    }
    if (is_stray(input) && (document_of(*hit.window) || !last_press.only_closes || newest_press_bounced)) {
        if (document_of(*hit.window)) // the next one would paint
            last_press.time = input.time;
        else // whoever closes palettes one by one goes on
            last_press = {};
        return {};
    }
    const bool twice = remember_press(input, hit.window);
    if (!activate_by_press(hit, button->down) || !live_window(hit.window))
        return {};
    SendMessage(hit.window, WM_SETCURSOR, WPARAM(hit.window), LPARAM(pack_words(hit.part, int(button->down))));
    if (!live_window(hit.window))
        return {};
    if (hit.part == HTCLIENT) {
        const bool wants_double = hit.window->type->description.style & CS_DBLCLKS;
        return mouse_message(hit.window, twice && wants_double ? button->double_click : button->down, input,
                             held_buttons());
    }
    if (input.key != VK_LBUTTON)
        return {};
    return message_for(hit.window, twice ? WM_NCLBUTTONDBLCLK : WM_NCLBUTTONDOWN, WPARAM(hit.part), packed(input.place),
                       input);
}

std::optional<MSG> release_message(const ScreenInput& input)
{
    const ButtonMessages* button = messages_of_button(input.key);
    if (!button)
        return {};
    if (HWND capture = GetCapture())
        return mouse_message(capture, button->up, input, held_buttons());
    const WindowHit hit = hit_window(input.place);
    if (!hit.window)
        return {};
    if (hit.part == HTCLIENT)
        return mouse_message(hit.window, button->up, input, held_buttons());
    if (input.key != VK_LBUTTON)
        return {};
    return message_for(hit.window, WM_NCLBUTTONUP, WPARAM(hit.part), packed(input.place), input);
}

std::optional<MSG> wheel_message(const ScreenInput& input)
{
    const WindowHit hit = GetCapture() ? WindowHit{GetCapture(), HTCLIENT} : hit_window(input.place);
    if (!hit.window)
        return {};
    return message_for(hit.window, WM_MOUSEWHEEL, pack_words(int(held_buttons()), input.amount), packed(input.place),
                       input);
}

// To the window where the fingers began.
std::optional<MSG> gesture_message(const ScreenInput& input)
{
    static HWND below = nullptr;
    if (input.begins)
        below = hit_window(input.place).window;
    if (!live_window(below))
        return {};
    const uint64_t l = uint64_t(uint32_t(input.amount)) << 32 | pack_words(input.place.x, input.place.y);
    return message_for(below, WM_GESTURE, gesture_wparam(GestureKind(input.key), input.begins), LPARAM(l), input);
}

// To the window on which the finger came down.
std::optional<MSG> touch_message(const ScreenInput& input)
{
    static std::map<int, HWND> below;
    const auto phase = FingerChange::Phase(input.amount);
    if (phase == FingerChange::Phase::Down)
        below[input.key] = hit_window(input.place).window;
    const HWND window = below[input.key];
    if (phase == FingerChange::Phase::Up)
        below.erase(input.key);
    if (!live_window(window))
        return {};
    const uint32_t flags = phase == FingerChange::Phase::Down ? TOUCHEVENTF_DOWN
                           : phase == FingerChange::Phase::Up ? TOUCHEVENTF_UP
                                                              : TOUCHEVENTF_MOVE;
    return message_for(window, WM_TOUCH, WPARAM(input.key) << 8 | flags, packed(input.place), input);
}

std::optional<MSG> key_message(const ScreenInput& input, bool was_down)
{
    const WindowSystem& system = window_system();
    HWND window = system.focus ? system.focus : system.active;
    if (!window || !takes_input(&top_level_of(*window)))
        return {};
    const bool down = input.kind == Kind::KeyDown;
    const bool with_alt = key_is_down(VK_MENU) && !key_is_down(VK_CONTROL);
    const bool system_key = with_alt || input.key == VK_F10 || input.key == VK_MENU;
    const UINT message = down ? (system_key ? WM_SYSKEYDOWN : WM_KEYDOWN) : (system_key ? WM_SYSKEYUP : WM_KEYUP);
    uint64_t l = 1 | (down && was_down ? uint64_t(KEY_REPEATS) : 0);
    if (!input.text.empty())
        l |= uint64_t(uint32_t(input.text.front())) << 32;
    l |= packed_key(input.command_key) << command_key_in_lparam;
    // A composed text comes as one key for each character.
    if (down && input.text.size() > 1) {
        ScreenInput rest = input;
        rest.key = VK_PROCESSKEY;
        rest.command_key = {};
        rest.text.erase(0, 1);
        waiting_screen_input().push_front(std::move(rest));
    }
    return message_for(window, message, WPARAM(input.key), LPARAM(l), input);
}

std::optional<MSG> drop_message(const ScreenInput& input)
{
    NativeWindow* window = hit_window(input.place).window;
    while (window && !window->accepts_files)
        window = window->TopLevel() ? nullptr : window->parent;
    if (!window && window_system().main_frame && window_system().main_frame->accepts_files)
        window = window_system().main_frame;
    if (!window)
        return {};
    POINT place = input.place;
    ScreenToClient(window, &place);
    return message_for(window, WM_DROPFILES, WPARAM(new DroppedFiles{input.paths, place}), 0, input);
}

// A window that was wholly in sight stays so. One that was pushed partly over the edge stays there, but its caption
// comes back into reach.
void keep_in_reach(NativeWindow& window, SIZE before, SIZE desktop)
{
    if (!has_caption(window) || !window.Visible())
        return;
    const int reach = theme::scaled(40);
    const RECT& place = window.place;
    const bool was_whole = place.left >= 0 && place.right <= before.cx && place.bottom <= before.cy;
    const int width = was_whole ? window.Width() : reach, height = was_whole ? window.Height() : reach;
    const int left =
        std::clamp(int(place.left), was_whole ? 0 : reach - window.Width(), std::max(0, int(desktop.cx) - width));
    const int top = std::clamp(int(place.top), 0, std::max(0, int(desktop.cy) - height));
    if (left != window.place.left || top != window.place.top)
        SetWindowPos(&window, nullptr, left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The window manager sizes the frame; when it has come to rest, the program hears that the sizing is over.
void tell_end_of_sizing(NativeWindow& frame)
{
    constexpr uintptr_t rest_timer = 0x7003;
    constexpr UINT rest = 250; // milliseconds
    SetTimer(&frame, rest_timer, rest, [](HWND window, UINT, uintptr_t id, uint32_t) {
        KillTimer(window, id);
        SendMessage(window, WM_EXITSIZEMOVE, 0, 0);
    });
}

void follow_desktop_size()
{
    WindowSystem& system = window_system();
    const SIZE before{system.desktop.Width(), system.desktop.Height()};
    const SIZE size = screen_size();
    system.desktop.place = system.desktop.client = {0, 0, size.cx, size.cy};
    if (NativeWindow* frame = system.main_frame) {
        frame->place = system.desktop.place;
        frame->screen->Place(frame->place);
        calculate_client(*frame);
        invalidate_whole(*frame);
        WINDOWPOS position{frame, nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE};
        SendMessage(frame, WM_WINDOWPOSCHANGED, 0, LPARAM(&position));
        tell_end_of_sizing(*frame);
    }
    const std::vector<NativeWindow*> windows = system.desktop.children;
    for (NativeWindow* window : windows) {
        SendMessage(window, WM_DISPLAYCHANGE, 32, LPARAM(pack_words(size.cx, size.cy)));
        if (live_window(window))
            keep_in_reach(*window, before, size);
    }
}
} // namespace

void forget_held_keys()
{
    std::fill(std::begin(message_keys), std::end(message_keys), uint8_t(0));
    last_press = {}; // nothing belongs to it any more
}

void end_presses_on(HWND dialog)
{
    if (!dialog)
        return;
    const MSG& latest = MessageQueue::Instance().latest;
    const bool is_key = latest.message >= WM_KEYDOWN && latest.message <= WM_UNICHAR;
    const bool was_there = int32_t(latest.time - dialog->shown_at) > 0; // below a question that the key has answered
    constexpr int32_t soon = 500; // milliseconds; whoever presses later means the dialog, which is still there
    const bool by_key = is_key && int32_t(GetTickCount() - latest.time) < soon &&
                        (was_there || latest.hwnd == dialog || IsChild(dialog, latest.hwnd));
    if (!by_key) // else the hand knew that it would go
        MessageQueue::Instance().DropPresses(dialog);
    last_press.ended_dialog = last_press.ended_dialog || last_press.top_level == dialog;
}

WindowHit hit_window(POINT point)
{
    const std::vector<NativeWindow*> windows = window_system().desktop.children;
    for (NativeWindow* window : windows) {
        if (!live_window(window) || !window->screen->Hit(point))
            continue;
        WindowHit hit;
        const bool open = takes_input(window);
        hit.window = open ? window_at(*window, point, &hit.part) : nullptr;
        if (hit.window || !open)
            return hit;
    }
    return {};
}

bool is_input_on(HWND window, const ScreenInput& input)
{
    const HWND hit = hit_window(input.place).window;
    const bool is_on_it = hit && (hit == window || IsChild(window, hit)) && int32_t(input.time - window->shown_at) >= 0;
    if (is_on_it && input.kind == Kind::ButtonDown)
        remember_press(input, hit);
    return is_on_it;
}

bool may_admit(const MessageFilter& filter, const ScreenInput& input)
{
    switch (input.kind) {
    case Kind::MouseMove:
        return filter.Admits(WM_MOUSEMOVE) || filter.Admits(WM_NCMOUSEMOVE);
    case Kind::ButtonDown:
    case Kind::ButtonUp: {
        const ButtonMessages* button = messages_of_button(input.key);
        if (!button)
            return true;
        const bool down = input.kind == Kind::ButtonDown;
        return filter.Admits(down ? button->down : button->up) ||
               filter.Admits(down ? WM_NCLBUTTONDOWN : WM_NCLBUTTONUP) || (down && filter.Admits(button->double_click));
    }
    case Kind::Wheel:
        return filter.Admits(WM_MOUSEWHEEL);
    case Kind::KeyDown:
        return filter.Admits(WM_KEYDOWN) || filter.Admits(WM_SYSKEYDOWN);
    case Kind::KeyUp:
        return filter.Admits(WM_KEYUP) || filter.Admits(WM_SYSKEYUP);
    case Kind::Drop:
        return filter.Admits(WM_DROPFILES);
    case Kind::Gesture:
        return filter.Admits(WM_GESTURE);
    case Kind::Touch:
        return filter.Admits(WM_TOUCH);
    case Kind::Close:
        return is_modal_state() || (closing_accepted && filter.Admits(WM_SYSCOMMAND));
    case Kind::Activate: // forgets the keys that went down before
        return filter.Admits(WM_KEYUP);
    default:
        return true;
    }
}

std::optional<MSG> message_from_input(const ScreenInput& input)
{
    const int key = input.key & 0xFF;
    const bool was_down = key_is_down(key);
    if (input.kind == Kind::ButtonDown || input.kind == Kind::KeyDown)
        message_keys[key] = uint8_t(0x80 | ((message_keys[key] & 1) ^ (was_down ? 0 : 1)));
    else if (input.kind == Kind::ButtonUp || input.kind == Kind::KeyUp)
        message_keys[key] &= 1;

    switch (input.kind) {
    case Kind::MouseMove:
        return move_message(input);
    case Kind::ButtonDown:
        newest_press_bounced = bounces(input);
        return press_message(input);
    case Kind::ButtonUp:
        last_release = input.time;
        return release_message(input);
    case Kind::Wheel:
        return wheel_message(input);
    case Kind::KeyDown:
    case Kind::KeyUp:
        return key_message(input, was_down);
    case Kind::Drop:
        return drop_message(input);
    case Kind::Gesture:
        return gesture_message(input);
    case Kind::Touch:
        newest_press_bounced = false;
        return touch_message(input);
    case Kind::Order:
        if (const UINT message = registered_message(input.text); message && window_system().main_frame)
            return message_for(window_system().main_frame, message, WPARAM(input.key), 0, input);
        return {};
    case Kind::Close:
        if (is_modal_state()) { // refused, as a press outside the dialog is
            screen_back_end().Beep();
            return {};
        }
        if (NativeWindow* frame = window_system().main_frame; frame && frame->Enabled())
            return message_for(frame, WM_SYSCOMMAND, SC_CLOSE, 0, input);
        return {};
    case Kind::Resize:
        follow_desktop_size();
        return {};
    case Kind::Activate:
        if (!input.amount)
            forget_held_keys();
        set_application_active(input.amount);
        return {};
    }
    return {};
}

Gesture gesture_of(WPARAM w, LPARAM l)
{
    return {GestureKind(w & 0xFF), (w & 0x100) != 0, message_point(l), int32_t(uint64_t(l) >> 32)};
}

bool RegisterTouchWindow(HWND window, UINT /*flags*/)
{
    place_takes_fingers = [](POINT place) {
        const HWND below = hit_window(place).window;
        return below && GetProp(below, touch_property);
    };
    return SetProp(window, touch_property, window);
}

bool UnregisterTouchWindow(HWND window)
{
    return SetProp(window, touch_property, nullptr);
}

TouchInput touch_of(WPARAM w, LPARAM l)
{
    return {int(w >> 8), uint32_t(w & 0xFF), message_point(l)};
}

bool TranslateMessage(const MSG* message)
{
    const wchar_t character = typed_character(message->lParam);
    const bool shortcut = key_is_down(VK_CONTROL) && !key_is_down(VK_MENU);
    if (!character || shortcut || (message->message != WM_KEYDOWN && message->message != WM_SYSKEYDOWN))
        return false;
    const UINT typed = message->message == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
    return PostMessage(message->hwnd, typed, WPARAM(character), message->lParam);
}

HWND WindowFromPoint(POINT point)
{
    return hit_window(point).window;
}

int16_t GetKeyState(int key)
{
    const uint8_t state = message_keys[key & 0xFF];
    const bool lock = key == VK_CAPITAL || key == VK_NUMLOCK;
    return int16_t((state & 0x80 ? 0x8000 : 0) | (lock ? state & 1 : 0));
}

bool GetKeyboardState(uint8_t keys[256])
{
    std::copy(std::begin(message_keys), std::end(message_keys), keys);
    return true;
}

int16_t GetAsyncKeyState(int key)
{
    glance_at_screen_input();
    uint8_t& state = screen_keys()[key & 0xFF];
    const int16_t answer = int16_t((state & 0x80 ? 0x8000 : 0) | (state & 1));
    state &= 0x80;
    return answer;
}

bool IsShiftHeld()
{
    return screen_back_end().ShiftIsHeld();
}

bool GetCursorPos(POINT* point)
{
    glance_at_screen_input();
    *point = screen_pointer();
    return true;
}

bool tip_bounced()
{
    return newest_press_bounced;
}

void press_only_closes()
{
    const int reach = theme::scaled(24); // of a double click on a button that opens and closes
    const POINT place = last_press.place, opened_at = last_press.opened_at;
    last_press.only_closes = std::abs(place.x - opened_at.x) > reach || std::abs(place.y - opened_at.y) > reach;
}

uint32_t GetDoubleClickTime()
{
    return 400;
}
