#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/lists.h"
#include "platform/toolbox/menu_bar.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/session.h"
#include "platform/toolbox/window_face.h"
#include "platform/windows/command_key.h"
#include "platform/windows/input.h"
#include "platform/windows/native_window.h"

// Messages of native windows become toolbox events.

namespace
{

void post_mouse(uint16_t what, uint16_t more_modifiers)
{
    EventRecord event = event_of_message(what, what == mouseDown && tip_bounced() ? kTipBounced : 0);
    event.modifiers |= more_modifiers;
    ToolboxEventQueue::Instance().Post(event);
}

void press(HWND window, uint16_t more_modifiers)
{
    SetCapture(window);
    post_mouse(mouseDown, more_modifiers);
}

void release(HWND window, uint16_t more_modifiers)
{
    if (GetCapture() == window)
        ReleaseCapture();
    post_mouse(mouseUp, more_modifiers);
}

// Whatever closes a window is a press on its close box for the program, which may still refuse.
void ask_to_close(WindowPtr window)
{
    details_of(window)->close_requested = true;
    ToolboxEventQueue::Instance().Post(event_now(mouseDown, 0));
}

void post_activation(WindowPtr window, bool active)
{
    window->hilited = active;
    EventRecord event = event_now(activateEvt, uintptr_t(window));
    event.modifiers |= active ? uint16_t(activeFlag) : 0;
    ToolboxEventQueue::Instance().Post(event);
}

} // namespace

LRESULT Qmw_EventActivate(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    const WindowPtr window = toolbox_window(native);
    if (window && message == WM_ACTIVATE)
        post_activation(window, low_word(wparam) != WA_INACTIVE);
    else if (window && message == WM_MDIACTIVATE)
        post_activation(window, lparam == LPARAM(native));
    return default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_EventMouse(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    const WindowPtr window = toolbox_window(native);
    if (!window)
        return default_answer(native, message, wparam, lparam);
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        press(native, 0);
        return 0;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
        press(native, controlKey);
        return 0;
    case WM_LBUTTONUP:
        release(native, 0);
        return 0;
    case WM_RBUTTONUP:
        release(native, controlKey);
        return 0;
    case WM_SETCURSOR: // over its content the program chooses the cursor itself
        return low_word(uintptr_t(lparam)) == HTCLIENT || default_answer(native, message, wparam, lparam);
    default:
        return default_answer(native, message, wparam, lparam);
    }
}

LRESULT Qmw_EventMouseWheel(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    const POINT place = message_point(lparam);
    ToolboxEvent event;
    event.type = {'mous', kWheelMoved};
    event.modifiers = current_modifiers();
    event.mouse = {int16_t(place.y), int16_t(place.x)};
    event.wheel_delta = int16_t(high_word(wparam));
    const auto scrolls_list = [&] {
        const WindowPtr window = toolbox_window(native);
        if (!window)
            return false;
        const CurrentPort port(window);
        Point below = event.mouse;
        GlobalToLocal(&below);
        return wheel_list_below(window, below, event.wheel_delta / WHEEL_DELTA);
    };
    const bool taken = tell_event_handlers(event) != kEventNotHandled || scrolls_list();
    return taken ? 0 : default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_EventKey(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    if (message != WM_KEYDOWN && message != WM_SYSKEYDOWN)
        return default_answer(native, message, wparam, lparam);
    if (wparam == VK_F10 && default_answer(native, message, wparam, lparam)) // it has opened the menus
        return 0;
    const uint64_t key = key_message_of(int(wparam), typed_character(lparam));
    if (key == 0)
        return 0;
    const uint64_t command_key = packed_key(command_key_of(lparam)) << command_key_in_event;
    ToolboxEventQueue::Instance().Post(event_of_message(lparam & KEY_REPEATS ? autoKey : keyDown, key | command_key));
    return 0;
}

LRESULT Qmw_EventCommand(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_UserItem(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    return default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_MenuUserItem(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    return default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_NCMessage(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    return default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_InitMenuMsg(HWND, UINT, WPARAM wparam, LPARAM)
{
    announce_menu(reinterpret_cast<MenuHandle>(wparam));
    return 0;
}

LRESULT Qmw_MenuSelect(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_EnterIdle(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_DrawClipboard(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_WindChange(HWND native, UINT message, WPARAM wparam, LPARAM lparam)
{
    if (message == WM_ERASEBKGND) // BeginUpdate does it, right before the window is drawn
        return 1;
    return default_answer(native, message, wparam, lparam);
}

LRESULT Qmw_FixupSystemMenu(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_QueryNewPalette(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

LRESULT Qmw_PaletteChanged(HWND, UINT, WPARAM, LPARAM)
{
    return 0;
}

bool Qmw_EventUpdate(HWND native)
{
    const WindowPtr window = toolbox_window(native);
    if (window)
        collect_invalid_part(window);
    return window;
}

bool Qmw_GetMinMaxInfo(HWND, MINMAXINFO*)
{
    return false;
}

bool Qmw_SysCommand(bool, HWND native, WPARAM command)
{
    const WindowPtr window = toolbox_window(native);
    if (!window || (command & ~WPARAM(15)) != SC_CLOSE)
        return false;
    ask_to_close(window);
    return true;
}

void Qmw_EventMenuSel(uint16_t id, LPARAM)
{
    if (id == 0xFFFF)
        ToolboxEventQueue::Instance().WakeUp();
}
