#include "tavolin/framework/widgets/check_box.h"

#include "mvxtheme/theme.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"

namespace Framework
{

using BoolSource = DataBinding::TypedDataSource<bool>;
using Utility::TextAlignment;

CheckBox::CheckBox(Object* parent) : HostedControl(parent)
{
    SetTextStyle({TextAlignment::Left | TextAlignment::Fit});
}

int32_t CheckBox::GetNormalWidth()
{
    return theme::scaled(HasCaption() ? 150 : 20);
}

int32_t CheckBox::GetSmallWidth()
{
    return theme::scaled(HasCaption() ? 80 : 20);
}

int32_t CheckBox::GetNormalHeight()
{
    return theme::scaled(20);
}

void CheckBox::BindDataSource()
{
    MakeControl({L"Button", BS_AUTOCHECKBOX, WS_EX_TRANSPARENT});
    HostedControl::BindDataSource();
}

void CheckBox::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const on = dynamic_cast<BoolSource*>(source))
        SendMessage(GetInnerWindow(), BM_SETCHECK, on->GetValue(), 0);
}

bool CheckBox::HandleHostMessage(UINT message, WPARAM w, LPARAM, LRESULT&)
{
    if (message == WM_COMMAND && high_word(w) == BN_CLICKED)
        if (auto* const on = dynamic_cast<BoolSource*>(GetSource()))
            on->SetValue(!on->GetValue());
    return false;
}

Utility::Size CheckBox::GetCaptionExtent()
{
    constexpr int check_part = 3, checked_state = 5;
    Utility::Size size = HostedControl::GetCaptionExtent();
    int box = theme::scaled(20);
    if (MvxIsThemeActive()) {
        SIZE part = {};
        const HTHEME opened = MvxOpenThemeData(GetInnerWindow(), L"Button");
        if (MvxGetThemePartSize(opened, nullptr, check_part, checked_state, nullptr, TS_TRUE, &part) == 0)
            box = part.cx + theme::scaled(theme::padding) + 2 * GetSystemMetrics(SM_CXEDGE);
        MvxCloseThemeData(opened);
    }
    size.x += box;
    size.y = std::max(size.y, GetNormalHeight());
    return size;
}

} // namespace Framework
