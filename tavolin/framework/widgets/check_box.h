#pragma once

#include "tavolin/framework/widgets/hosted_control.h"

namespace Framework
{

// Shows and turns a switch.
class CheckBox : public HostedControl
{
public:
    explicit CheckBox(Object* parent);

    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    Utility::Size GetCaptionExtent() override;
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

protected:
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
};

namespace Win
{
using CheckBox = Framework::CheckBox;
}

} // namespace Framework
