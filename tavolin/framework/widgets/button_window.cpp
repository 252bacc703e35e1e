#include "mvxtheme/theme.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/touch.h"
#include "tavolin/framework/core/layout_loader.h"
#include "tavolin/framework/drawing/shapes.h"
#include "tavolin/framework/widgets/badge.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>
#include <cmath>

namespace Framework
{

using Utility::kUnset;

namespace
{

// Of a push button in the theme; that of the classic look when there is none.
Utility::Size themed_size()
{
    constexpr int push_part = 1, normal_state = 1;
    static const Utility::Size size = [] {
        SIZE part = {};
        const HTHEME opened = MvxOpenThemeData(nullptr, L"Button");
        MvxGetThemePartSize(opened, nullptr, push_part, normal_state, nullptr, TS_TRUE, &part);
        MvxCloseThemeData(opened);
        if (part.cy <= 0)
            return Utility::Size{theme::scaled(75), theme::scaled(23)};
        return Utility::Size{int32_t(std::lround(part.cy * 3.25)), part.cy};
    }();
    return size;
}

} // namespace

int32_t Button::GetNormalWidth()
{
    return themed_size().x;
}

int32_t Button::GetNormalHeight()
{
    return themed_size().y;
}

int32_t Button::GetToolboxWidth()
{
    return theme::scaled(48);
}

int32_t Button::GetToolboxHeight()
{
    return theme::scaled(34);
}

int32_t Win::W2K::Button::GetNormalHeight()
{
    return theme::scaled(30);
}

Utility::Size Button::GetCaptionExtent()
{
    const Utility::Size text = HostedControl::GetCaptionExtent();
    const int32_t height = GetNormalHeight();
    int32_t width = text.x + height - std::min(text.y, height);
    if (GetTextStyle().Has(Utility::TextAlignment::Fit))
        width = std::max(width, GetNormalWidth());
    return {width, height};
}

// --- The native control

uint32_t Button::GetControlStyle() const
{
    const bool native = !GetCaption().empty() && m_image_path.empty() && m_manner.type != ButtonType::Tactiva &&
                        m_manner.type != ButtonType::Iconic;
    const uint32_t kind = !native                   ? BS_OWNERDRAW
                          : m_manner.toggle         ? BS_PUSHLIKE | BS_CHECKBOX
                          : m_manner.default_pushed ? BS_DEFPUSHBUTTON
                                                    : BS_PUSHBUTTON;
    return kind | WS_CLIPSIBLINGS | WS_TABSTOP;
}

uint32_t Win::W2K::Button::GetControlStyle() const
{
    constexpr uint32_t common = WS_CLIPSIBLINGS | WS_TABSTOP;
    if (!GetCaption().empty() && m_image_path.empty())
        return common | (m_manner.toggle ? BS_PUSHLIKE | BS_CHECKBOX : BS_PUSHBUTTON);
    if (m_manner.type == ButtonType::Iconic || m_manner.type == ButtonType::Tactiva)
        return common | BS_OWNERDRAW;
    if (!m_manner.toggle)
        return common | BS_ICON | BS_PUSHBUTTON;
    return common | BS_PUSHLIKE | BS_ICON | (m_manner.sticky ? BS_CHECKBOX : BS_AUTOCHECKBOX);
}

void Win::W2K::Button::BindDataSource()
{
    Framework::Button::BindDataSource();
    if (m_manner.type == ButtonType::Iconic || m_image_path.empty())
        return;
    if (const std::unique_ptr<NativeBitmap> bitmap = load_bitmap(resolve_ui_image_path(m_image_path))) {
        m_icon = std::make_unique<NativeIcon>(std::move(*bitmap));
        SendMessage(GetInnerWindow(), BM_SETIMAGE, IMAGE_ICON, LPARAM(m_icon.get()));
    }
}

void Button::Invalidate()
{
    if (m_manner.toggle) // controls that draw themselves show it
        SendMessage(GetInnerWindow(), BM_SETCHECK, m_manner.pushed, 0);
    HostedControl::Invalidate();
}

void Button::Hide()
{
    StopHoldTimer();
    HostedControl::Hide();
}

void Button::ShapeWindow(int width, int height, bool round)
{
    const Path shape = round ? Path().Ellipse({0, 0, float(width), float(height)})
                             : rounded_rect_path(0, 0, float(width), float(height), 5, 5);
    SetWindowRgn(GetInnerWindow(), new NativeRegion(shape.Region()), true);
}

void Button::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    const bool sized = width != kUnset && height != kUnset;
    const Object* const parent = GetParent();
    if (sized && parent && parent->GetAutoSizeChildren() && parent->GetChildExtent() >= 1)
        width = height = int32_t(parent->GetChildExtent());
    if (sized && m_manner.constrain_square) {
        const int32_t side = std::min(width, height);
        x += int32_t(std::lround((width - side) / 2.0));
        y += int32_t(std::lround((height - side) / 2.0));
        width = height = side;
    }
    const Utility::Bounds before = GetBounds();
    HostedControl::SetBounds(x, y, width, height);
    const Utility::Bounds now = GetBounds();
    if (now.width == before.width && now.height == before.height)
        return;
    if (m_framed || (parent && parent->IsCircularFlow()))
        ShapeWindow(now.width, now.height, !m_framed);
    RescaleImages(std::min(now.width, now.height), now.width < now.height);
    BuildFrameImages();
    if (m_badge)
        m_badge->Place(now.width, now.height);
}

// --- Messages

bool Button::IsOverBadge(POINT point)
{
    return m_badge && m_badge->Covers(point, {m_width.GetOr(0), m_height.GetOr(0)});
}

// As the mouse would press it.
void Button::FollowFinger(HWND window, WPARAM w, LPARAM l)
{
    const TouchInput touch = touch_of(w, l);
    POINT place = touch.place;
    ScreenToClient(window, &place);
    const UINT step = touch.flags & TOUCHEVENTF_DOWN ? WM_LBUTTONDOWN
                      : touch.flags & TOUCHEVENTF_UP ? WM_LBUTTONUP
                                                     : WM_MOUSEMOVE;
    SendMessage(window, step, 0, LPARAM(pack_words(place.x, place.y)));
    if (step == WM_LBUTTONUP && IsWindow(window)) // nothing hovers over it
        SendMessage(window, WM_MOUSELEAVE, 0, 0);
}

bool Button::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    constexpr uintptr_t hold_timer = 1234;
    constexpr int drag_distance = 5;
    const POINT point = message_point(l);
    switch (message) {
    case WM_ERASEBKGND:
        result = 1;
        return true;
    case WM_SETCURSOR:
        TrackMouseEvent(window, TME_LEAVE);
        MouseEnter();
        break;
    case WM_TIMER:
        if (w == hold_timer)
            HoldTick();
        break;
    case WM_LBUTTONDOWN:
        HostedControl::HandleMessage(window, message, w, l, result);
        if (IsOverBadge(point)) {
            if (!tip_bounced())
                m_badge->Click();
            result = 0;
            return true;
        }
        m_pressed_at = point;
        MouseDown();
        break;
    case WM_MOUSEMOVE:
        if (m_pressed_at && std::max(std::abs(point.x - m_pressed_at->x), std::abs(point.y - m_pressed_at->y)) >
                                theme::scaled(drag_distance)) {
            m_pressed_at.reset();
            if (m_drag_drop && IsEnabled()) {
                ReleaseCapture(); // so the press becomes no click
                MouseLeave();
                m_drag.Fire(this);
                result = 0;
                return true;
            }
        }
        break;
    case WM_LBUTTONUP:
        m_pressed_at.reset();
        if (RECT client = {};
            GetCapture() == window && ::GetClientRect(window, &client) && contains(client, point) && !tip_bounced())
            MouseUp();
        else
            MouseLeave();
        break;
    case WM_LBUTTONDBLCLK: // its second click comes, too
        HostedControl::HandleMessage(window, message, w, l, result);
        if (IsOverBadge(point)) {
            m_badge->Click();
            result = 0;
            return true;
        }
        m_pressed_at = point;
        MouseDown();
        DoubleClick();
        break;
    case WM_MOUSELEAVE:
        MouseLeave();
        break;
    case WM_TOUCH:
        FollowFinger(window, w, l);
        result = 0;
        return true;
    default:
        break;
    }
    return false;
}

bool Button::HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT&)
{
    if (message == WM_COMMAND && high_word(w) == BN_CLICKED) {
        const bool keeps_focus = m_manner.retain_focus || IsInDialog();
        const HWND window = GetInnerWindow();
        Click(); // may end the button
        if (!keeps_focus && IsWindow(window) && GetFocus() == window)
            give_focus_to_document();
    } else if (message == WM_DRAWITEM) {
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(l);
        DrawItem(item.context, item.place);
    }
    return false;
}

} // namespace Framework
