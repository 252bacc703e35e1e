#include "platform/toolbox/session.h"

#include "platform/screen/back_end.h"
#include "platform/toolbox/menu_bar.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/window_face.h"
#include "platform/windows/input.h"
#include "platform/windows/native_window.h"

#include <map>
#include <utility>

namespace
{

struct SessionState {
    SessionInit init;
    uint32_t flags = 0;
    std::map<int16_t, int32_t> system_values;
};

SessionState& state()
{
    static SessionState s_state;
    return s_state;
}

} // namespace

const SessionInit& current_session()
{
    return state().init;
}

bool Qmw_InitSession(const SessionInit& session)
{
    state().init = session;
    set_resource_conversion(session.resource_conversion);
    accept_closing(false);
    return true;
}

int16_t Qmw_InitGlobals(void*)
{
    InitGraf(nullptr);
    return 0;
}

void Qmw_ExitSession()
{
    while (CurResFile())
        CloseResFile(CurResFile());
    set_resource_conversion({});
    remove_menu_bar();
    state().init = {};
    accept_closing(true);
}

LRESULT default_answer(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    const SessionInit& session = current_session();
    if (window && window == session.main_window && session.client_window)
        return DefFrameProcW(window, session.client_window, message, wparam, lparam);
    if (live_window(window) && document_of(*window) == window)
        return DefMDIChildProcW(window, message, wparam, lparam);
    return DefWindowProcW(window, message, wparam, lparam);
}

void dispatch_to_window(MSG& message)
{
    const SessionInit& session = current_session();
    if (session.accelerators && session.main_window &&
        TranslateAccelerator(session.main_window, session.accelerators, &message))
        return;
    TranslateMessage(&message);
    DispatchMessage(&message);
}

void Qmw_ActivateApp(bool active)
{
    static uint32_t s_clipboard_changes = 0; // when the program went to the background
    const AppCallback callback = current_session().app_callback;
    const uint32_t changes = screen_back_end().ClipboardChanges();
    if (!active)
        s_clipboard_changes = changes;
    if (callback)
        callback(active ? kResumed : kSuspended, active && changes != s_clipboard_changes, nullptr, nullptr, 0, 0,
                 nullptr);
}

void Qmw_EndSession(bool) {}

void Qmw_WinIniChange(LPARAM) {}

void Qmw_InitColors() {}

void Qmw_CalculateGrayRgn(const std::vector<Rect>&) {} // GetGrayRgn asks the screen each time

void Qmw_SetBackgroundColor(COLORREF colour)
{
    set_window_background((colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF));
}

// Ctrl and Alt together are always two modifiers: what types a third character is a key of its own here.

void Qmw_SetCtrlAltAsModifier(bool) {}

void Qmw_AllowCtrlAltForKey(char, bool) {}

void Qmw_ClearCtrlAltKeys() {}

void Qmw_BlockMDIKeys() {}

void Qmw_AllowMDIKeys() {}

void Qmw_SetApplication(int16_t) {}

uint32_t Qmw_SetFlags(int16_t, int16_t, uint32_t mask, uint32_t value)
{
    const uint32_t before = state().flags;
    state().flags = (before & ~mask) | (value & mask);
    return before;
}

int32_t Qmw_SystemValue(int16_t, int16_t number, int32_t value)
{
    return std::exchange(state().system_values[number], value);
}

void Qmw_DialogFontMode(bool) {}

void Qmw_StdProcFix(bool) {}

bool Qmw_DialogWhiteBackground()
{
    return false;
}

bool Qmw_IsVista()
{
    return true;
}

bool Qmw_IsWin7()
{
    return false;
}
