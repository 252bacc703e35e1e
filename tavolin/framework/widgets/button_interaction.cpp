#include "tavolin/commands/command_table.h"
#include "tavolin/framework/widgets/button.h"

#include "nxcore/strings/wide_string.h"
#include "platform/windows/messages.h"

namespace Framework
{

using DataBinding::TypedDataSource;

constexpr uintptr_t hold_timer = 1234;

// --- How it looks

// A toggle that is on looks so whatever the pointer does, but for a press.
void Button::RequestState(VisualState state)
{
    const bool on = m_manner.toggle && m_manner.pushed;
    m_state = on && state != VisualState::Pressed ? VisualState::Pushed : state;
    Invalidate();
}

void Button::SetPushed(bool pushed)
{
    if (!m_manner.toggle)
        return;
    m_manner.pushed = pushed;
    RequestState(pushed ? VisualState::Pushed : VisualState::Normal);
}

void Button::ShowEnabled(bool enabled)
{
    HostedControl::ShowEnabled(enabled && !m_inactive);
    if (!enabled) {
        StopHoldTimer();
        if (m_state == VisualState::Hover || m_state == VisualState::Pressed)
            RequestState(VisualState::Normal);
    }
    Invalidate();
}

// --- The pointer

void Button::MouseDownStep(MouseResponder*)
{
    m_state = VisualState::Pressed;
    Invalidate();
}

void Button::MouseUpStep(MouseResponder*)
{
    if (!IsEnabled())
        return Invalidate();
    if (m_manner.sticky && m_manner.pushed)
        return RequestState(VisualState::Pressed); // only its value lets it go
    if (m_manner.toggle && m_state == VisualState::Pressed)
        m_manner.pushed = !m_manner.pushed;
    RequestState(VisualState::Hover);
}

void Button::MouseEnterStep(MouseResponder*)
{
    if (m_state == VisualState::Normal && IsEnabled())
        RequestState(VisualState::Hover);
}

void Button::MouseLeaveStep(MouseResponder*)
{
    if (IsEnabled())
        RequestState(VisualState::Normal);
}

void Button::MouseDown()
{
    if (!IsEnabled())
        return;
    ForwardToParent(GetParent(), &MouseResponder::MouseDownStep);
    if (m_hold_time >= 0)
        StartHoldTimer();
}

void Button::MouseUp()
{
    StopHoldTimer();
    ForwardToParent(GetParent(), &MouseResponder::MouseUpStep);
}

void Button::MouseEnter()
{
    ForwardToParent(GetParent(), &MouseResponder::MouseEnterStep);
}

void Button::MouseLeave()
{
    StopHoldTimer();
    ForwardToParent(GetParent(), &MouseResponder::MouseLeaveStep);
}

void Button::StartHoldTimer()
{
    if (!m_holding && GetInnerWindow())
        m_holding =
            SetTimer(GetInnerWindow(), hold_timer, UINT(m_interval_time > 0 ? m_interval_time : m_hold_time), nullptr);
}

void Button::StopHoldTimer()
{
    if (m_holding)
        KillTimer(GetInnerWindow(), hold_timer);
    m_holding = false;
}

void Button::HoldTick()
{
    if (m_interval_time == 0)
        StopHoldTimer();
    m_click_and_hold.Fire(this);
}

// --- What it is for

std::wstring Button::GetValueText() const
{
    return m_item_value.empty() ? utf8_to_w(m_manner.command_text) : m_item_value;
}

void Button::StoreValue()
{
    DataBinding::IDataSource* const source = GetSource();
    const int16_t id = m_manner.command_id;
    if (auto* const number = dynamic_cast<TypedDataSource<int16_t>*>(source))
        number->SetValue(id);
    else if (auto* const text = dynamic_cast<TypedDataSource<TNxStringUTF8>*>(source))
        text->SetValue(GetValueText());
    else if (auto* const on = dynamic_cast<TypedDataSource<bool>*>(source))
        on->SetValue(id == -1 ? m_manner.pushed : id != 0);
}

bool Button::Click()
{
    if (!IsEnabled())
        return false;
    const std::string command = m_command_key;
    StoreValue();
    m_click.Fire(this);
    return !command.empty() && ExecuteCommandByKey(command);
}

void Button::DoubleClick()
{
    if (!IsEnabled())
        return;
    StoreValue();
    m_double_click.Fire(this);
}

void Button::OnDataChanged(DataBinding::IDataSource* source)
{
    const int16_t id = m_manner.command_id;
    bool pushed = false;
    if (const auto* const text = dynamic_cast<TypedDataSource<TNxStringUTF8>*>(source))
        pushed = !GetValueText().empty() && text->GetValue() == TNxStringUTF8(GetValueText());
    else if (const auto* const number = dynamic_cast<TypedDataSource<int16_t>*>(source))
        pushed = id != -1 && number->GetValue() == id;
    else if (const auto* const on = dynamic_cast<TypedDataSource<bool>*>(source))
        pushed = id == -1 ? on->GetValue() : on->GetValue() == (id != 0);
    SetPushed(pushed);
    if (pushed && LoadsExternWhenActivated())
        LoadExtern();
}

} // namespace Framework
