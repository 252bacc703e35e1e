#include "tavolin/framework/widgets/flyout.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/widgets/button.h"

#include <algorithm>

namespace Framework
{

using Utility::Bounds;
using Utility::kUnset;

struct Flyout::Opener : DataBinding::EventResponder {
    explicit Opener(Flyout& flyout) : EventResponder(""), flyout(flyout) {}
    void OnClickAndHold(intptr_t, intptr_t) override { flyout.ToggleStrip(); }
    void OnClick(intptr_t, intptr_t) override { flyout.Hide(); } // of a child, also of the one chosen already

    Flyout& flyout;
};

Flyout::Flyout(Object* parent) : WindowElement(parent), m_opener(std::make_unique<Opener>(*this))
{
    SetFlowable(false);
}

Flyout::~Flyout() = default;

int32_t Flyout::GetSpacingX() const
{
    return theme::scaled(3);
}

int32_t Flyout::GetNormalWidth()
{
    return theme::scaled(48);
}

int32_t Flyout::GetNormalHeight()
{
    return theme::scaled(40);
}

void Flyout::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    SetFlowable(false); // its button takes the room
    if (GetFlow() == Flow::None)
        SetFlow(Flow::LeftToRight);
}

void Flyout::BindDataSource()
{
    const HWND around = GetParentWindow();
    if (around && !GetWindow())
        TakeWindow(CreateWindowExW(WS_EX_TOOLWINDOW, L"Static", L"", WS_POPUP | WS_CLIPCHILDREN, 0, 0, 1, 1, around, 0,
                                   nullptr, nullptr));
    m_button = ItemFactory::Instance().Create<Button>("button", GetParent());
    if (m_button) {
        m_button->SetStyle(Style::Toolbox);
        m_button->Setup({{kUnset, kUnset, kUnset, kUnset}, ButtonType::Iconic, {}});
        m_button->ClickAndHoldEvent().AddResponder(m_opener.get());
        m_button->SetImageOverlayPath(L"toolbox/toolbox-flyout-overlay.png");
        m_button->SetHoldTime(m_hold_time.GetValue());
    }
    WindowElement::BindDataSource();
}

// The strip is as large as its buttons, and stays closed.
void Flyout::FinishLoading()
{
    const std::vector<Object*>& children = GetChildren();
    m_strip = {m_strip_width.GetValue(), m_strip_height.GetValue()};
    if (m_strip.x <= 0 || m_strip.y <= 0) {
        const int32_t gap = GetSpacingX();
        for (const Object* const child : children) {
            const Bounds place = child->GetBounds();
            m_strip.x += std::max(place.width, 0) + gap;
            m_strip.y = std::max(m_strip.y, place.height);
        }
        m_strip = {m_strip.x + 2 * gap, m_strip.y + 2 * gap};
    }
    Hide();
    ArrangeChildren();
    for (Object* const child : children)
        if (auto* const button = dynamic_cast<Button*>(child))
            button->ClickEvent().AddResponder(m_opener.get());
    const int16_t chosen = m_default.GetValue();
    Button* choice = GetSource() ? FindChoice(GetSource()) : nullptr;
    if (!choice && chosen >= 0 && size_t(chosen) < children.size())
        choice = dynamic_cast<Button*>(children[size_t(chosen)]);
    if (choice && m_button)
        choice->CopyTo(*m_button);
}

// The program tells all elements to appear, which would open it.
void Flyout::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    WindowElement::HandleNotification(name, arguments);
    if (name == "application-loaded")
        Hide();
}

Button* Flyout::FindChoice(DataBinding::IDataSource* source) const
{
    const auto* const number = dynamic_cast<DataBinding::TypedDataSource<int16_t>*>(source);
    const auto* const text = dynamic_cast<DataBinding::TypedDataSource<TNxStringUTF8>*>(source);
    for (Object* const child : GetChildren())
        if (auto* const button = dynamic_cast<Button*>(child))
            if ((number && button->GetCommandId() == number->GetValue()) ||
                (text && TNxStringUTF8(button->GetCommandText()) == text->GetValue()))
                return button;
    return nullptr;
}

void Flyout::OnDataChanged(DataBinding::IDataSource* source)
{
    if (Button* const choice = FindChoice(source); choice && m_button)
        choice->CopyTo(*m_button);
    Hide();
}

// --- The strip

Bounds Flyout::GetClientRect()
{
    return {0, 0, m_strip.x, m_strip.y};
}

// Beside the button, its middle at that of the button.
void Flyout::PlaceStrip()
{
    if (!GetWindow() || !m_button)
        return;
    RECT button = {};
    GetWindowRect(m_button->GetWindow(), &button);
    const int screen_width = GetSystemMetrics(SM_CXSCREEN), screen_height = GetSystemMetrics(SM_CYSCREEN);
    const int left = button.right + m_strip.x <= screen_width ? button.right : button.left - m_strip.x;
    const int top = (button.top + button.bottom - m_strip.y) / 2;
    SetWindowPos(GetWindow(), HWND_TOPMOST, std::max(left, 0),
                 std::clamp(top, 0, std::max(screen_height - m_strip.y, 0)), m_strip.x, m_strip.y, SWP_NOACTIVATE);
}

void Flyout::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    PlaceStrip();
}

void Flyout::Show()
{
    PlaceStrip();
    Object::Show();
    ShowWindow(GetWindow(), SW_SHOWNORMAL);
    SetFocus(GetWindow());
}

void Flyout::Hide()
{
    const bool had_keys = GetWindow() && GetFocus() == GetWindow();
    WindowElement::Hide();
    if (had_keys)
        give_focus_to_document();
}

void Flyout::ToggleStrip()
{
    if (GetWindow() && IsWindowVisible(GetWindow()))
        Hide();
    else
        Show();
}

bool Flyout::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM, LRESULT& result)
{
    if (message == WM_KILLFOCUS && w && !IsChild(window, HWND(w)))
        Hide();
    if (message == WM_KEYDOWN && w == VK_ESCAPE)
        Hide();
    if (message != WM_PAINT)
        return false;
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    const RECT strip = {0, 0, m_strip.x, m_strip.y};
    context->FillRect(strip, theme::face);
    context->FrameRect(strip, 0xFFB8B8B8);
    EndPaint(window, &paint);
    result = 0;
    return true;
}

} // namespace Framework
