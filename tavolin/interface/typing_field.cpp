#include "tavolin/interface/typing_field.h"

#include "platform/toolbox/events.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <optional>
#include <string_view>
#include <utility>

namespace
{

struct OpenField {
    HWND window = nullptr;
    HWND focus_before = nullptr;
    WNDPROC procedure = nullptr;
    uint32_t opened_at = 0; // in ticks
    TypingField field;
};
std::optional<OpenField> open;

LRESULT typed(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    const WNDPROC procedure = open ? open->procedure : DefWindowProcW;
    switch (message) {
    case WM_KILLFOCUS:
        close_typing_field(true);
        return 0;
    case WM_DESTROY: // with its palette
        open.reset();
        break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (message == WM_LBUTTONDOWN && TickCount() - open->opened_at > GetDblTime())
            break;
        SendMessage(window, EM_SETSEL, 0, -1); // a double click takes the whole value
        return 0;
    case WM_KEYDOWN:
        if (wparam == VK_RETURN || wparam == VK_ENTER || wparam == VK_ESCAPE) {
            close_typing_field(wparam != VK_ESCAPE);
            return 0;
        }
        if (wparam == VK_TAB) {
            const auto go_on = open->field.go_on;
            close_typing_field(true);
            if (go_on)
                go_on(GetKeyState(VK_SHIFT) & 0x8000);
            return 0;
        }
        if (redo_typing(window, procedure, int(wparam)))
            return 0;
        if (is_command_while_typing(int(wparam), GetWindowText(window) == open->field.text)) {
            close_typing_field(true);
            return SendMessage(GetFocus(), message, wparam, lparam);
        }
        if (wparam == VK_UP || wparam == VK_DOWN) {
            if (const std::wstring text = GetWindowText(window); text != open->field.text)
                open->field.accept(text);
            open->field.text = open->field.step(wparam == VK_UP ? 1 : -1);
            SetWindowTextW(window, open->field.text);
            SendMessage(window, EM_SETSEL, 0, -1);
            return 0;
        }
        break;
    default:
        break;
    }
    return CallWindowProc(procedure, window, message, wparam, lparam);
}

} // namespace

void open_typing_field(TypingField field)
{
    close_typing_field(true);
    const RECT& place = field.place;
    const HWND window = CreateWindowExW(
        WS_EX_CLIENTEDGE, L"Edit", field.text.c_str(), WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL | ES_RIGHT, place.left,
        place.top, place.right - place.left, place.bottom - place.top, field.window, 0, nullptr, nullptr);
    if (!window)
        return;
    open = OpenField{window, GetFocus(), nullptr, TickCount(), std::move(field)};
    open->procedure = WNDPROC(SetWindowLong(window, GWL_WNDPROC, intptr_t(typed)));
    SendMessage(window, EM_SETSEL, 0, -1);
    SetFocus(window);
}

void close_typing_field(bool accept)
{
    if (!open)
        return;
    const OpenField closed = *std::exchange(open, std::nullopt);
    const std::wstring text = GetWindowText(closed.window);
    if (GetFocus() == closed.window)
        SetFocus(closed.focus_before);
    SetWindowLong(closed.window, GWL_WNDPROC, intptr_t(closed.procedure));
    DestroyWindow(closed.window);
    if (accept && text != closed.field.text)
        closed.field.accept(text);
    if (closed.field.end)
        closed.field.end();
}

bool redo_typing(HWND field, WNDPROC procedure, int key)
{
    const bool control = GetKeyState(VK_CONTROL) & 0x8000, shift = GetKeyState(VK_SHIFT) & 0x8000;
    if (!control || !(key == 'Y' || (key == 'Z' && shift)))
        return false;
    const std::wstring before = GetWindowText(field);
    CallWindowProc(procedure, field, WM_KEYDOWN, WPARAM(key), 0);
    return GetWindowText(field) != before;
}

bool is_command_while_typing(int key, bool unchanged)
{
    const bool types = key >= '0' && key != VK_PROCESSKEY; // the codes before are for moving and for other keys
    return types && GetKeyState(VK_CONTROL) & 0x8000 &&
           std::string_view(unchanged ? "ACVX" : "ACVXZ").find(char(key)) == std::string_view::npos;
}
