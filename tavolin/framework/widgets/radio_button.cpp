#include "tavolin/framework/widgets/radio_button.h"

#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"

#include <algorithm>

namespace Framework
{

using TextSource = DataBinding::TypedDataSource<std::wstring>;

int32_t RadioButton::GetNormalWidth()
{
    return theme::scaled(HasCaption() ? 150 : 20);
}

int32_t RadioButton::GetSmallWidth()
{
    return theme::scaled(HasCaption() ? 80 : 20);
}

int32_t RadioButton::GetNormalHeight()
{
    return theme::scaled(20);
}

// Its source says which one of the group is chosen.
void RadioButton::BindDataSource()
{
    MakeControl({L"Button", BS_RADIOBUTTON, WS_EX_TRANSPARENT});
    HostedControl::BindDataSource();
}

void RadioButton::SetChecked(bool checked)
{
    SendMessage(GetInnerWindow(), BM_SETCHECK, checked, 0);
}

bool RadioButton::IsChecked()
{
    return SendMessage(GetInnerWindow(), BM_GETCHECK, 0, 0) == BST_CHECKED;
}

void RadioButton::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const chosen = dynamic_cast<TextSource*>(source))
        SetChecked(chosen->GetValue() == m_command_id.GetValue());
}

void RadioButton::OnClicked()
{
    if (auto* const chosen = dynamic_cast<TextSource*>(GetSource()))
        chosen->SetValue(m_command_id.GetValue());
}

bool RadioButton::HandleHostMessage(UINT message, WPARAM w, LPARAM, LRESULT&)
{
    if (message == WM_COMMAND && high_word(w) == BN_CLICKED)
        OnClicked();
    return false;
}

Utility::Size RadioButton::GetCaptionExtent()
{
    const Utility::Size size = HostedControl::GetCaptionExtent();
    const int circle = theme::scaled(theme::check_size + theme::padding + 3);
    return {size.x + circle, std::max(size.y, GetNormalHeight())};
}

} // namespace Framework
