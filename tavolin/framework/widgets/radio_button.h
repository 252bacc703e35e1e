#pragma once

#include "tavolin/framework/widgets/hosted_control.h"

namespace Framework
{

// One choice of a group: all of them are bound to one text, and each stands for its own.
class RadioButton : public HostedControl
{
public:
    using HostedControl::HostedControl;

    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    void SetChecked(bool checked);
    bool IsChecked();
    void OnClicked();
    Utility::Size GetCaptionExtent() override;
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

protected:
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    DataBinding::Attribute<std::wstring> m_command_id{*this, "command-id", L""};
};

namespace Win
{
using RadioButton = Framework::RadioButton;
}

} // namespace Framework
