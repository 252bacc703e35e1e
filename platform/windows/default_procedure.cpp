#include "platform/drawing/context.h"
#include "platform/screen/back_end.h"
#include "platform/windows/menu_bar.h"
#include "platform/windows/native_window.h"
#include "platform/windows/services.h"

#include <cwctype>

// What a window does with the messages that its own procedure leaves.

namespace
{
LRESULT erase_background(const NativeWindow& window, HDC context)
{
    const HBRUSH brush = window.type->description.background;
    if (!brush)
        return 0;
    const RECT client = moved(window.client, -window.client.left, -window.client.top);
    FillRect(context, &client, brush);
    return 1;
}

const wchar_t* frame_cursor(int part)
{
    switch (part) {
    case HTLEFT:
    case HTRIGHT:
        return IDC_SIZEWE;
    case HTTOP:
    case HTBOTTOM:
        return IDC_SIZENS;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT:
        return IDC_SIZENWSE;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT:
        return IDC_SIZENESW;
    default:
        return IDC_ARROW;
    }
}

// The parents are asked first; an answer of 1 ends it.
LRESULT choose_cursor(NativeWindow& window, WPARAM w, LPARAM l)
{
    if (!window.TopLevel() && SendMessage(window.parent, WM_SETCURSOR, w, l))
        return 1;
    const int part = int16_t(low_word(uintptr_t(l)));
    if (part != HTCLIENT) {
        SetCursor(LoadCursor(nullptr, frame_cursor(part)));
        return 1;
    }
    const HCURSOR cursor = window.type->description.cursor;
    if (cursor)
        SetCursor(cursor);
    else if (w == WPARAM(&window))
        SetCursor(LoadCursor(nullptr, IDC_ARROW));
    return cursor != nullptr;
}

LRESULT mouse_activate(NativeWindow& window, WPARAM w, LPARAM l)
{
    if (!window.TopLevel())
        if (const LRESULT answer = SendMessage(window.parent, WM_MOUSEACTIVATE, w, l))
            return answer;
    return window.extended_style & WS_EX_NOACTIVATE ? MA_NOACTIVATE : MA_ACTIVATE;
}

void set_title(NativeWindow& window, const wchar_t* text)
{
    window.title = text ? text : L"";
    if (&window == window_system().main_frame)
        screen_back_end().SetTitle(window.title);
    else if (has_caption(window))
        window.frame_invalid = true;
}

LRESULT system_command(NativeWindow& window, WPARAM command, LPARAM l)
{
    switch (command & ~WPARAM(15)) {
    case SC_CLOSE:
        SendMessage(&window, WM_CLOSE, 0, 0);
        break;
    case SC_MAXIMIZE:
        ShowWindow(&window, SW_SHOWMAXIMIZED);
        break;
    case SC_MINIMIZE:
        ShowWindow(&window, SW_SHOWMINIMIZED);
        break;
    case SC_RESTORE:
        ShowWindow(&window, SW_RESTORE);
        break;
    case SC_MOVE:
        drag_frame(window, HTCAPTION);
        break;
    case SC_KEYMENU: {
        NativeWindow* frame = window_system().main_frame;
        return frame && frame->menu_bar && frame->Enabled() && frame->menu_bar->OpenByKey(wchar_t(l));
    }
    default:
        break;
    }
    return 0;
}

LRESULT system_key(NativeWindow& window, WPARAM key)
{
    if (key == VK_F10 && !((GetKeyState(VK_SHIFT) | GetKeyState(VK_CONTROL)) & 0x8000))
        return SendMessage(&window, WM_SYSCOMMAND, SC_KEYMENU, 0);
    if (key == VK_F4 && window.style & WS_SYSMENU) // Alt and F4
        return SendMessage(&top_level_of(window), WM_SYSCOMMAND, SC_CLOSE, 0);
    return 0;
}

HBRUSH control_brush(UINT message, HDC context)
{
    const bool field = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
    const int ground = field ? COLOR_WINDOW : COLOR_BTNFACE;
    if (context) {
        SetTextColor(context, GetSysColor(COLOR_WINDOWTEXT));
        SetBkColor(context, GetSysColor(ground));
    }
    return GetSysColorBrush(ground);
}

LRESULT copy_text(const NativeWindow& window, WPARAM room, LPARAM to)
{
    if (room == 0 || !to)
        return 0;
    const size_t length = std::min(window.title.size(), size_t(room) - 1);
    auto* text = reinterpret_cast<wchar_t*>(to);
    std::copy_n(window.title.data(), length, text);
    text[length] = 0;
    return LRESULT(length);
}

void paint_nothing(HWND window)
{
    PAINTSTRUCT paint;
    BeginPaint(window, &paint);
    EndPaint(window, &paint);
}
} // namespace

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM w, LPARAM l)
{
    if (!live_window(window))
        return 0;
    switch (message) {
    case WM_NCCALCSIZE:
    case WM_NCHITTEST:
    case WM_NCPAINT:
    case WM_NCACTIVATE:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
        return frame_message(*window, message, w, l);
    case WM_WINDOWPOSCHANGED:
        send_move_and_size(*window, *reinterpret_cast<const WINDOWPOS*>(l));
        return 0;
    case WM_PAINT:
        paint_nothing(window);
        return 0;
    case WM_ERASEBKGND:
        return erase_background(*window, HDC(w));
    case WM_SETCURSOR:
        return choose_cursor(*window, w, l);
    case WM_MOUSEACTIVATE:
        return mouse_activate(*window, w, l);
    case WM_ACTIVATE:
        if (low_word(w) != WA_INACTIVE && !window->minimized)
            focus_active_window(*window);
        return 0;
    case WM_CLOSE:
        DestroyWindow(window);
        return 0;
    case WM_SETTEXT:
        set_title(*window, reinterpret_cast<const wchar_t*>(l));
        return 1;
    case WM_GETTEXT:
        return copy_text(*window, w, l);
    case WM_GETTEXTLENGTH:
        return LRESULT(window->title.size());
    case WM_SYSCOMMAND:
        return system_command(*window, w, l);
    case WM_SYSKEYDOWN:
        return system_key(*window, w);
    case WM_SYSCHAR:
        return std::iswalnum(wint_t(w)) ? SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, LPARAM(w)) : 0;
    case WM_MOUSEWHEEL:
        return window->TopLevel() ? 0 : SendMessage(window->parent, message, w, l);
    case WM_QUERYENDSESSION:
        return 1;
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
        return LRESULT(control_brush(message, HDC(w)));
    default:
        return 0;
    }
}
