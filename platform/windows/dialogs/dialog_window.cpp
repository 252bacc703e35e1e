#include "platform/windows/dialogs/dialog_window.h"

#include "platform/drawing/context.h"
#include "platform/screen/back_end.h"
#include "platform/screen/region.h"
#include "platform/windows/input.h"
#include "platform/windows/modal.h"
#include "platform/windows/native_window.h"

#include <algorithm>

namespace
{
constexpr const wchar_t* dialog_class = L"PlatformDialog";

void register_class(WNDPROC procedure)
{
    WindowClass description;
    description.name = dialog_class;
    description.procedure = procedure;
    description.background = GetSysColorBrush(COLOR_BTNFACE);
    RegisterClass(description); // false from the second time on
}

// Of the monitor that shows most of a window: no dialog lies across two.
RECT seen_on_one_monitor(const RECT& window)
{
    RECT most{};
    int64_t most_pixels = 0;
    for (const MonitorInfo& monitor : screen_monitors()) {
        const RECT part = intersection(window, monitor.bounds);
        const int64_t pixels = int64_t(part.right - part.left) * (part.bottom - part.top);
        if (pixels > most_pixels)
            most = part;
        most_pixels = std::max(pixels, most_pixels);
    }
    return most_pixels ? most : window;
}

RECT around_owner(HWND owner, int width, int height)
{
    RECT room{};
    GetClientRect(nullptr, &room);
    RECT over = room;
    if (IsWindow(owner) && IsWindowVisible(owner))
        GetWindowRect(owner, &over);
    over = seen_on_one_monitor(over);
    const int left = std::clamp(int(over.left + over.right - width) / 2, 0, std::max(0, int(room.right) - width));
    const int top = std::clamp(int(over.top + over.bottom - height) * 2 / 5, 0, std::max(0, int(room.bottom) - height));
    return {left, top, left + width, top + height};
}
} // namespace

DialogWindow::DialogWindow(HWND owner, const std::wstring& title) : m_owner(owner)
{
    register_class(Procedure);
    m_window =
        CreateWindowExW(WS_EX_DLGMODALFRAME | WS_EX_TOOLWINDOW, dialog_class, title.c_str(),
                        WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_DLGFRAME, 0, 0, 10, 10, owner, 0, nullptr, nullptr);
    SetWindowLong(m_window, GWL_USERDATA, intptr_t(this));
}

DialogWindow::~DialogWindow()
{
    SetWindowLong(m_window, GWL_USERDATA, 0);
    DestroyWindow(m_window);
}

void DialogWindow::SetSize(SIZE client, bool resizable)
{
    if (resizable)
        SetWindowLong(m_window, GWL_STYLE, GetWindowLong(m_window, GWL_STYLE) | WS_THICKFRAME);
    RECT outer{0, 0, client.cx, client.cy};
    AdjustWindowRectEx(&outer, uint32_t(GetWindowLong(m_window, GWL_STYLE)), false, 0);
    m_least = {outer.right - outer.left, outer.bottom - outer.top};
    m_full = m_least;
    if (const SIZE desktop = screen_size(); resizable)
        m_least = {std::min(m_least.cx, desktop.cx), std::min(m_least.cy, desktop.cy)};
    const RECT place = around_owner(m_owner, m_least.cx, m_least.cy);
    SetWindowPos(m_window, nullptr, place.left, place.top, m_least.cx, m_least.cy,
                 SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void DialogWindow::FollowScreen()
{
    const SIZE desktop = screen_size();
    m_least = {std::min(m_full.cx, desktop.cx), std::min(m_full.cy, desktop.cy)};
    SetWindowPos(m_window, nullptr, 0, 0, std::clamp(int32_t(m_window->Width()), m_least.cx, desktop.cx),
                 std::clamp(int32_t(m_window->Height()), m_least.cy, desktop.cy),
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

HWND DialogWindow::Add(const wchar_t* class_name, const std::wstring& text, uint32_t style, const RECT& place, int id,
                       uint32_t extended_style)
{
    return CreateWindowExW(extended_style, class_name, text.c_str(), WS_CHILD | WS_VISIBLE | style, place.left,
                           place.top, place.right - place.left, place.bottom - place.top, m_window, id, nullptr,
                           nullptr);
}

void DialogWindow::End(int new_answer)
{
    m_answer = new_answer;
    m_ended = true;
}

int DialogWindow::Run()
{
    // A question has to be seen, also before the program shows itself.
    if (const HWND frame = window_system().main_frame; !frame || !frame->Visible())
        screen_back_end().ShowDesktop(true);
    const HWND focus = GetFocus();
    const ModalScope modal(m_window);
    ShowWindow(m_window, SW_SHOW);
    if (m_first_focus)
        SetFocus(m_first_focus);
    MSG message;
    while (!m_ended && IsWindow(m_window) && GetMessage(&message, nullptr, 0, 0)) {
        const bool key = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN; // the latter with Alt
        const bool own_key = key && IsChild(m_window, message.hwnd);
        if (own_key && PressKey(int(message.wParam)))
            continue;
        if (!IsDialogMessage(m_window, &message)) {
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
    }
    if (!m_ended) // the program is to end
        PostQuitMessage(0);
    end_presses_on(m_window);
    ShowWindow(m_window, SW_HIDE);
    if (IsWindow(focus))
        SetFocus(focus);
    return m_answer;
}

void DialogWindow::Paint(HDC, const RECT&) {}

void DialogWindow::Resized(SIZE) {}

bool DialogWindow::PressKey(int)
{
    return false;
}

LRESULT DialogWindow::Procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    auto* dialog = reinterpret_cast<DialogWindow*>(GetWindowLong(window, GWL_USERDATA));
    if (!dialog)
        return DefWindowProc(window, message, w, l);
    switch (message) {
    case WM_COMMAND:
        dialog->Command(low_word(w), high_word(w), HWND(l));
        return 0;
    case WM_CLOSE:
        dialog->Command(IDCANCEL, 0, nullptr);
        return 0;
    case WM_SIZE:
        dialog->Resized({low_word(uintptr_t(l)), high_word(uintptr_t(l))});
        return 0;
    case WM_DISPLAYCHANGE:
        if (GetWindowLong(window, GWL_STYLE) & WS_THICKFRAME)
            dialog->FollowScreen();
        return 0;
    case WM_GETMINMAXINFO:
        reinterpret_cast<MINMAXINFO*>(l)->min_track = {dialog->m_least.cx, dialog->m_least.cy};
        return 0;
    case WM_PAINT: {
        PAINTSTRUCT paint;
        const HDC context = BeginPaint(window, &paint);
        RECT client{};
        GetClientRect(window, &client);
        context->SetFont(*GetStockFont(DEFAULT_GUI_FONT));
        dialog->Paint(context, client);
        EndPaint(window, &paint);
        return 0;
    }
    default:
        return DefWindowProc(window, message, w, l);
    }
}
