#pragma once

#include "tavolin/base/binding/events.h"
#include "tavolin/framework/widgets/hosted_control.h"

#include <string>
#include <vector>

namespace Framework
{

// A list of texts. A filter leaves those that contain it; what is chosen is told as its place among all items.
class ListBox : public HostedControl, public DataBinding::IEventSender
{
public:
    using HostedControl::HostedControl;

    void LoadAttributes(AttributeMap& attributes) override;
    void BindDataSource() override;
    void OnDataChanged(DataBinding::IDataSource* source) override;
    bool HasCaption() const override { return false; }
    int32_t GetNormalWidth() override;
    int32_t GetSmallWidth() override;
    int32_t GetNormalHeight() override;

    void ApplyFilter();
    void Refresh();
    void SetSelection(int index); // among all items; -1 and what is hidden: none
    int GetSelection();
    void SendDoubleClick() { m_double_click.Fire(this); }
    void SendRightClick() { m_right_click.Fire(this); }

protected:
    bool HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result) override;
    bool HandleHostMessage(UINT message, WPARAM w, LPARAM l, LRESULT& result) override;

private:
    void StoreSelection();

    std::vector<std::wstring> m_items;
    std::vector<int> m_rows; // items by index
    std::wstring m_filter;
    int m_selected = -1;
    std::string m_selected_spec, m_filter_spec;
    DataBinding::SourceBinding<int32_t> m_selected_source;
    DataBinding::SourceBinding<std::wstring> m_filter_source;
    DataBinding::EventDoubleClick m_double_click;
    DataBinding::EventRightClick m_right_click;
};

namespace Win
{
using ListBox = Framework::ListBox;
}

} // namespace Framework
