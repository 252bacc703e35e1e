#include "tavolin/framework/widgets/label.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/framework/drawing/captions.h"
#include "tavolin/framework/drawing/ground.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace Framework
{

using Utility::Bounds;
using Utility::Color;
using Utility::ColorKey;
using Utility::TextAlignment;

Label::Label(Object* parent) : HostedControl(parent), m_traits(parent)
{
    SetTextStyle({TextAlignment::Left | TextAlignment::Fit});
}

int32_t Label::GetNormalWidth()
{
    return theme::scaled(150);
}

int32_t Label::GetSmallWidth()
{
    return theme::scaled(60);
}

// No letter reaches below it.
int32_t Label::GetNormalHeight()
{
    return std::max(theme::scaled(14), int32_t(measure_window_text(GetInnerWindow(), L"").cy));
}

void Label::LoadAttributes(AttributeMap& attributes)
{
    HostedControl::LoadAttributes(attributes);
    LoadFormatAttributes(attributes);
    m_traits.SetFromText(mb_to_w(attributes["color"]));
    if (const std::string& text = attributes["font-color"]; !text.empty()) {
        uint32_t colour = 0;
        std::from_chars(text.data(), text.data() + text.size(), colour, 16);
        m_traits.SetColor(ColorKey::Foreground, Color::FromTransparency(colour));
    }
    if (const std::string& size = attributes["font-size"]; !size.empty())
        m_wanted_size = Utility::UnitValue<float>::FromText(mb_to_w(size));
    m_on_click = attributes["onClick"];
    m_retain_focus = attributes["retain-focus"] != "false";
    m_static = attributes["static"] == "true";
    m_sticky_spec = attributes["enabled-sticky"];
    m_always_sticky = m_sticky_spec == "true";
}

void Label::CreateWithText(const std::wstring& text, const Bounds& place)
{
    SetCaption(text);
    m_x.Set(place.x);
    m_y.Set(place.y);
    m_width.Set(place.width);
    m_height.Set(place.height);
    BindDataSource();
}

void Label::BindDataSource()
{
    const TextAlignment style = GetTextStyle();
    const uint32_t aligned = (style.Has(TextAlignment::Right) ? SS_RIGHT : 0) |
                             (style.Has(TextAlignment::Truncate) ? SS_LEFTNOWORDWRAP : 0) |
                             (style.Has(TextAlignment::Ellipsis) ? SS_ENDELLIPSIS : 0) |
                             (style.Has(TextAlignment::HorizontalCentre) ? SS_CENTER : 0);
    if (IsInDialog())
        MakeControl({L"Static", aligned, WS_EX_TRANSPARENT});
    else
        MakeControl({L"Button", BS_OWNERDRAW});
    SetFontSize(m_wanted_size.GetOr(0));
    BindFormatter([this] {
        if (GetSource())
            OnDataChanged(GetSource());
    });
    HostedControl::BindDataSource();
    m_command_key.clear();
    if (!m_on_click.empty() && !DataBinding::bind_event_to_responder(m_on_click, m_click) &&
        m_on_click.find("event-responder:") == m_on_click.npos)
        m_command_key = m_on_click;
    if (m_sticky_spec.find("data-source:") != m_sticky_spec.npos)
        m_sticky.Bind(m_sticky_spec, [this](auto*) { ShowLook(IsSticky() ? Look::Pressed : Look::Normal); });
}

void Label::OnDataChanged(DataBinding::IDataSource* source)
{
    SetCaption(Format(*source));
}

void Label::SetCaption(const std::wstring& text)
{
    HostedControl::SetCaption(text);
    if (const HWND window = GetInnerWindow(); window && GetWindowText(window) != text)
        SetWindowTextW(window, text);
}

void Label::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "application-refresh")
        Invalidate();
    HostedControl::HandleNotification(name, arguments);
}

// --- The font

void Label::SetFontSize(float size, uint32_t style_bit)
{
    if (size > 0) {
        m_font_size = size;
        set_window_font_height(GetInnerWindow(), int(size));
    }
    if (style_bit)
        SetTextStyle({style_bit});
}

void Label::SetDisabledOpacity(float opacity)
{
    m_disabled_opacity = opacity;
    Invalidate();
}

void Label::FitFontToSize(int width, int height)
{
    const auto characters = float(std::max<size_t>(GetCaption().size(), 1));
    SetFontSize(
        std::floor(std::min({float(height) * 0.8F, float(width) * 1.75F / characters, m_wanted_size.GetOr(0)})));
}

void Label::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    HostedControl::SetBounds(x, y, width, height);
    if (m_wanted_size.FollowsMainWindow())
        SetFontSize(m_wanted_size.Get());
}

bool Label::FitToContent(Bounds& place)
{
    if (!GetTextStyle().Has(TextAlignment::Scale) || GetCaption().empty())
        return HostedControl::FitToContent(place);
    FitFontToSize(place.width, place.height);
    if (const int32_t height = GetCaptionExtent().y; height < place.height) {
        place.y += (place.height - height) / 2;
        place.height = height;
    }
    return true;
}

void Label::Draw(HDC context, const RECT& place)
{
    const int width = place.right - place.left, height = place.bottom - place.top;
    if (width < 1 || height < 1)
        return;
    NativeBitmap bitmap(width, height);
    Graphics graphics(bitmap);
    draw_element_ground(graphics, *this, GetInnerWindow(), m_traits);
    CaptionLook look;
    look.style = GetTextStyle();
    look.traits = &m_traits;
    look.opacity = m_disabled_opacity;
    look.enabled = IsEnabled();
    look.selected = m_look == Look::Pressed;
    look.hot = m_look == Look::Hot;
    draw_caption(graphics, GetInnerWindow(), GetCaption(), {0, 0, float(width), float(height)}, look);
    BitBlt(context, place.left, place.top, width, height, &graphics, 0, 0, SRCCOPY);
}

// --- The pointer

void Label::ShowLook(Look look)
{
    if (std::exchange(m_look, look) != look)
        Invalidate();
}

void Label::MouseDownStep(MouseResponder*)
{
    ShowLook(Look::Pressed);
}

void Label::MouseUpStep(MouseResponder*)
{
    ShowLook(IsSticky() ? Look::Pressed : Look::Hot);
}

void Label::MouseEnterStep(MouseResponder*)
{
    ShowLook(IsSticky() ? Look::Pressed : Look::Hot);
}

void Label::MouseLeaveStep(MouseResponder*)
{
    ShowLook(IsSticky() ? Look::Pressed : Look::Normal);
}

void Label::HandleMouseEnter()
{
    if (!Reacts())
        return;
    ForwardToParent(GetParent(), &MouseResponder::MouseEnterStep);
    m_entered.Fire(this);
}

void Label::HandleMouseLeave()
{
    if (Reacts())
        ForwardToParent(GetParent(), &MouseResponder::MouseLeaveStep);
}

void Label::HandleMouseDown()
{
    if (!Reacts())
        return;
    ForwardToParent(GetParent(), &MouseResponder::MouseDownStep);
    m_pressed.Fire(this);
}

void Label::HandleMouseUp()
{
    if (!Reacts())
        return;
    ForwardToParent(GetParent(), &MouseResponder::MouseUpStep);
    m_released.Fire(this);
}

void Label::HandleClick()
{
    if (!IsEnabled())
        return;
    const std::string command = m_command_key;
    const bool loads = LoadsExternWhenActivated();
    m_click.Fire(this);
    if (loads)
        LoadExtern();
    if (!command.empty())
        ExecuteCommandByKey(command); // may end the label
}

bool Label::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    switch (message) {
    case WM_SETCURSOR:
        TrackMouseEvent(window, TME_LEAVE);
        HandleMouseEnter();
        break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        m_pressed_here = true;
        HandleMouseDown();
        break;
    case WM_LBUTTONUP: {
        RECT client = {};
        ::GetClientRect(window, &client);
        const bool clicked = std::exchange(m_pressed_here, false) && contains(client, message_point(l));
        if (!m_retain_focus)
            GiveFocusBack();
        HandleMouseUp();
        if (!clicked)
            HandleMouseLeave();
        else
            HandleClick();
        return false;
    }
    case WM_MOUSELEAVE:
        HandleMouseLeave();
        break;
    default:
        break;
    }
    return HostedControl::HandleMessage(window, message, w, l, result);
}

bool Label::HandleHostMessage(UINT message, WPARAM, LPARAM l, LRESULT&)
{
    if (message == WM_DRAWITEM) {
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(l);
        Draw(item.context, item.place);
    }
    return false;
}

} // namespace Framework
