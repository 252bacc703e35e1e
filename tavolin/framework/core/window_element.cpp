#include "tavolin/framework/core/window_element.h"

#include "platform/drawing/context.h"
#include "platform/windows/messages.h"

#include <algorithm>

namespace Framework
{

namespace
{

int32_t size_or_none(int32_t length)
{
    return std::max(length, 0); // unset lengths are negative
}

} // namespace

WindowElement::~WindowElement()
{
    DestroyOwnWindow();
}

void WindowElement::DestroyOwnWindow()
{
    DeleteChildren();
    if (!IsWindow(m_window))
        return;
    Detach(m_window);
    DestroyWindow(m_window);
    m_window = nullptr;
}

HWND WindowElement::MakeChildWindow(const wchar_t* windowClass, uint32_t style, uint32_t extendedStyle)
{
    HWND parent = GetParentWindow();
    if (!parent)
        return nullptr;
    const Utility::Bounds place = GetBounds();
    const Utility::Size corner = GetPositionIn(GetParent());
    TakeWindow(CreateWindowExW(extendedStyle, windowClass, GetCaption().c_str(), style | WS_CHILD, corner.x, corner.y,
                               size_or_none(place.width), size_or_none(place.height), parent, 0, nullptr, nullptr));
    return m_window;
}

void WindowElement::TakeWindow(HWND window)
{
    m_window = window;
    if (window)
        Attach(window);
}

bool WindowElement::PaintOnDemand(HWND window, UINT message, LRESULT& result)
{
    if (message != WM_PAINT && message != WM_ERASEBKGND)
        return false;
    result = message == WM_ERASEBKGND;
    if (message == WM_PAINT) {
        PAINTSTRUCT paint;
        Paint(*BeginPaint(window, &paint));
        EndPaint(window, &paint);
    }
    return true;
}

void WindowElement::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    if (!GetWindow())
        return;
    const Utility::Bounds place = GetBounds();
    const Utility::Size corner = GetPositionIn(GetParent());
    const bool sized = place.width != Utility::kUnset && place.height != Utility::kUnset;
    SetWindowPos(m_window, nullptr, corner.x, corner.y, size_or_none(place.width), size_or_none(place.height),
                 SWP_NOZORDER | SWP_NOACTIVATE | (sized ? 0 : SWP_NOSIZE));
}

void WindowElement::Show()
{
    Object::Show();
    if (GetWindow())
        ShowWindow(m_window, SW_SHOWNOACTIVATE);
}

void WindowElement::Hide()
{
    Object::Hide();
    if (GetWindow())
        ShowWindow(m_window, SW_HIDE);
}

} // namespace Framework
