#include "tavolin/framework/widgets/hosted_control.h"

#include "platform/drawing/context.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/base/windows/program_windows.h"

namespace Framework
{

using Utility::Bounds;

void give_focus_to_document()
{
    if (const HWND main = program_windows().main)
        SetFocus(main);
}

HostedControl::~HostedControl()
{
    DeleteChildren();
    Detach(m_control);
    DestroyWindow(m_control);
}

void HostedControl::MakeControl(const NativeControl& control)
{
    const HWND parent = GetParentWindow();
    if (m_control || !parent)
        return;
    const Bounds area = GetClientRect();
    const Utility::Size position = GetPositionIn(GetParent());
    const HWND host = m_host.Create(this, parent, {position.x, position.y, area.width, area.height});
    const Bounds place = GetControlRect();
    const uint32_t keys = control.takes_keys || IsInDialog() ? 0 : WS_EX_NOACTIVATE;
    m_control = CreateWindowExW(control.extended_style | keys, control.class_name, GetCaption().c_str(),
                                WS_CHILD | WS_VISIBLE | control.style, place.x, place.y, place.width, place.height,
                                host, control.id, nullptr, nullptr);
    SendMessage(m_control, WM_SETFONT, WPARAM(GetStockFont(DEFAULT_GUI_FONT)), 0);
    Attach(m_control);
    EnableWindow(m_control, IsEnabled());
    if (!IsShown())
        ShowWindow(host, SW_HIDE);
}

void HostedControl::Show()
{
    Object::Show();
    ShowWindow(GetWindow(), SW_SHOW);
}

void HostedControl::Hide()
{
    Object::Hide();
    ShowWindow(GetWindow(), SW_HIDE);
}

void HostedControl::Invalidate()
{
    if (m_control)
        InvalidateRect(m_control, nullptr, false);
}

void HostedControl::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    PlaceWindows();
}

void HostedControl::PlaceWindows()
{
    constexpr UINT flags = SWP_NOZORDER | SWP_NOACTIVATE;
    const Utility::Size position = GetPositionIn(GetParent());
    const Bounds area = GetClientRect();
    SetWindowPos(GetWindow(), nullptr, position.x, position.y, area.width, area.height, flags);
    const Bounds place = GetControlRect();
    SetWindowPos(m_control, nullptr, place.x, place.y, place.width, place.height, flags);
}

Utility::Size HostedControl::GetCaptionExtent()
{
    const SIZE size = measure_window_text(m_control, GetCaption());
    return {size.cx, size.cy};
}

// A press on something else ends typing.
bool HostedControl::HandleMessage(HWND, UINT message, WPARAM, LPARAM, LRESULT&)
{
    const bool pressed = message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK;
    if (pressed && GetFocus() != m_control && GetClassName(GetFocus()) == L"Edit")
        GiveFocusBack();
    return false;
}

void HostedControl::GiveFocusBack()
{
    if (!IsInDialog())
        give_focus_to_document();
}

} // namespace Framework
